import type { ComponentPublicInstance } from 'vue'
import { getCurrentInstance } from 'vue'
import type { RouteLocationNormalizedLoaded, Router } from 'vue-router'
import type { AdminStore } from '@/admin/store'
import type { AppRouter } from '@/app/routing'
import type { GuestTeamsStore } from '@/app/store/guest-teams'
import type { LastViewedStore } from '@/app/store/last-viewed'
import type { NotificationCenterStore } from '@/app/store/notification-center'
import type { PwaInstallStore } from '@/app/store/pwa-install'
import type { TopBarStore } from '@/app/store/top-bar'
import type { UiStateStore } from '@/app/store/ui-state'
import type { PromptService } from '@/shared/dialogs/prompt'
import type { AppSharedStore } from '@/shared/store/app-shared'
import type { DarkModeStore } from '@/shared/store/dark-mode'
import type { LoaderStore } from '@/shared/store/loader'
import type { ModalsStore } from '@/shared/store/modals'
import type { NotificationsStore } from '@/shared/store/notifications'
import type { SystemMessagesStore } from '@/shared/store/system-messages'
import type { Toaster } from '@/shared/frame/notifications/toaster'
import type { BuildInfo } from './build-info'
import type { Config } from './config'
import type { externalUrls } from './deployment'
import type { EventBus } from './event-bus'
import type { persist } from './persist'
import type { DataOf } from './protocol'
import type { CallsStore } from './store/calls'
import type { CasesStore } from './store/cases'
import type { ConnectionStore } from './store/connection'
import type { FilesStore } from './store/files'
import type { IntegrationsStore } from './store/integrations'
import type { MessagesStore } from './store/messages'
import type { OrgsStore } from './store/orgs'
import type { PatientsStore } from './store/patients'
import type { RequestsStore } from './store/requests'
import type { SignInStore } from './store/sign-in'
import type { TeamMessagesStore } from './store/team-messages'
import type { TeamsStore } from './store/teams'
import type { UnreadsStore } from './store/unreads'
import type { UserStore } from './store/user'
import type { UsersStore } from './store/users'
import type { WindowStore } from './store/window'

/** What the boot puts on every root. */
export interface ConfigStore {
  config: Config
  buildInfo: BuildInfo
  /** Deep links, the sign-in pages and sign-out rewrite it. */
  initPath: string
}

/** The services that every component reaches as a global property. */
export interface GlobalProperties {
  $toaster: Toaster
  /** Removes unsafe parts of markup. */
  $shtml(markup: string, options?: object): string
  $persist: typeof persist
  externalUrls: typeof externalUrls
  $router: Router
  $route: RouteLocationNormalizedLoaded
}

declare module 'vue' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type
  interface ComponentCustomProperties extends GlobalProperties {}
}

type Instance = Pick<ComponentPublicInstance, '$el' | '$nextTick' | '$watch' | '$'>

/** What only the main app's root has. */
export interface MainOnly
  extends
    UiStateStore,
    LastViewedStore,
    GuestTeamsStore,
    AdminStore,
    NotificationCenterStore,
    PwaInstallStore,
    TopBarStore {
  /** What the sign-in page hands to the registration page, which removes it. */
  registerObj?: { email: string | null }
  /** The phone app around the client. */
  deviceAppInfo?: { version: string }
  /** What the practice system around the page knows about the registering user; false outside of one. */
  pcsTopbarRegisterObj?(): Promise<Record<string, unknown> | false>
}

/** The root store that the main app and the guest app share. Members of the main app alone may be missing. */
export interface Root
  extends
    Instance,
    GlobalProperties,
    ConfigStore,
    EventBus,
    ConnectionStore,
    RequestsStore,
    SignInStore,
    UserStore,
    UsersStore,
    UnreadsStore,
    MessagesStore,
    TeamMessagesStore,
    PatientsStore,
    OrgsStore,
    IntegrationsStore,
    TeamsStore,
    CasesStore,
    CallsStore,
    FilesStore,
    WindowStore,
    LoaderStore,
    NotificationsStore,
    SystemMessagesStore,
    ModalsStore,
    DarkModeStore,
    AppSharedStore,
    Partial<MainOnly> {
  $prompt: PromptService
  /** Describes where on the page something happened; there once the activity logger has started. */
  getQeData?(event: Pick<Event, 'type' | 'target'>): { logPayload: DataOf<'qe-log'> }
}

/** The root store of the main app. */
export type MainRoot = Root & MainOnly & { $router: AppRouter }

/** The root store, for composables and `<script setup>`. */
export function useRoot<R extends Root = Root>(): R {
  // `$root` shows only what the root component exposes: in development, a `<script setup>` exposes nothing.
  const root = getCurrentInstance()?.root.proxy
  if (!root) throw new Error('useRoot is called while a component is set up')
  return root as unknown as R
}
