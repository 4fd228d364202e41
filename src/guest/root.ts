import type { Root } from '@/core/root'
import type { GuestRouter } from './router'
import type { GuestChatsStore } from './store/chats'
import type { GuestAuthStore } from './store/guest-auth'
import type { PublicTeamsStore } from './store/public-teams'

/** The root store of the guest app. */
export type GuestRoot = Root &
  GuestAuthStore &
  PublicTeamsStore &
  GuestChatsStore & {
    $router: GuestRouter
    /** The path that opens after the guest has signed out. */
    postLogoutPath?: string
  }
