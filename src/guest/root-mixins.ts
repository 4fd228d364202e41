import type { Config } from '@/core/config'
import { whenTrigger } from '@/core/event-bus'
import { _api } from '@/core/store/api'
import { _rtc } from '@/core/store/calls'
import { _cases } from '@/core/store/cases'
import { _files } from '@/core/store/files'
import { _messages } from '@/core/store/messages'
import { _orgs } from '@/core/store/orgs'
import { _patients } from '@/core/store/patients'
import { _teams } from '@/core/store/teams'
import { _notifications } from '@/core/store/unreads'
import { _user } from '@/core/store/user'
import { _users } from '@/core/store/users'
import { windowState } from '@/core/store/window'
import { configMixin, threadTypeOr } from '@/shared/frame/boot'
import { appSharedMixin, createSharedMixin } from '@/shared/store/app-shared'
import { darkMode } from '@/shared/store/dark-mode'
import { leftErrandsMixin } from '@/shared/store/left-errands'
import { loader } from '@/shared/store/loader'
import { modals } from '@/shared/store/modals'
import { notifications } from '@/shared/store/notifications'
import { systemMessages } from '@/shared/store/system-messages'
import { guestChatsMixin } from './store/chats'
import { guestAuthApiMixin } from './store/guest-auth'
import { guestSessionMixin } from './store/guest-session'
import { publicTeamsMixin } from './store/public-teams'

/** In the order of their dependencies: hooks and event handlers of the first ones run first. */
const rootMixins = [
  whenTrigger,
  _notifications,
  _api,
  _user,
  _users,
  _messages,
  _patients,
  _orgs,
  _teams,
  _cases,
  _rtc,
  _files,
  publicTeamsMixin,
  guestAuthApiMixin,
  windowState,
  systemMessages,
  notifications,
  loader,
  darkMode,
  guestSessionMixin,
  modals,
  createSharedMixin(() => import('@/devtools/start')),
  appSharedMixin,
  guestChatsMixin,
  leftErrandsMixin(() => import('./errands')),
]

/** Gives the mixins that make up the root store of the guest app. */
export function guestRootMixins(config: Config): object[] {
  const { appType, iOS } = config.buildInfo
  config.isGuestApp = true
  config.threadType = threadTypeOr(appType === 'app' && iOS ? 'inline' : 'web')
  return [configMixin(config), ...rootMixins]
}
