/*
 * Builds the ordered mixin list for the root store of the main app. The list itself is a constant
 * shared by all calls, while the mixin that carries the configuration is made anew for each call
 * and put in front. Two entries receive a function that imports their code, so that loading this
 * module does not load that code with it.
 */
import { adminRootMixin } from '@/admin/store'
import type { Config } from '@/core/config'
import { whenTrigger } from '@/core/event-bus'
import { _api } from '@/core/store/api'
import { _rtc } from '@/core/store/calls'
import { _cases } from '@/core/store/cases'
import { _files } from '@/core/store/files'
import { _integrations } from '@/core/store/integrations'
import { _messages } from '@/core/store/messages'
import { _orgPatients } from '@/core/store/org-patients'
import { _orgPosts } from '@/core/store/org-posts'
import { _orgs } from '@/core/store/orgs'
import { _patients } from '@/core/store/patients'
import { _teamLevels } from '@/core/store/team-levels'
import { _teams } from '@/core/store/teams'
import { _notifications } from '@/core/store/unreads'
import { _user } from '@/core/store/user'
import { _users } from '@/core/store/users'
import { windowState } from '@/core/store/window'
import { historyAhead } from '@/messages/thread/history-ahead'
import { configMixin, threadTypeOr } from '@/shared/frame/boot'
import { appSharedMixin, createSharedMixin } from '@/shared/store/app-shared'
import { darkMode } from '@/shared/store/dark-mode'
import { leftErrandsMixin } from '@/shared/store/left-errands'
import { loader } from '@/shared/store/loader'
import { modals } from '@/shared/store/modals'
import { notifications } from '@/shared/store/notifications'
import { systemMessages } from '@/shared/store/system-messages'
import { guestTeamsAccessMixin } from './store/guest-teams'
import { lastViewedMixin } from './store/last-viewed'
import { loginLifecycleMixin } from './store/login-lifecycle'
import { notificationCenterMixin } from './store/notification-center'
import { pwaInstallMixin } from './store/pwa-install'
import { topBarMixin } from './store/top-bar'
import { rootUiStateMixin } from './store/ui-state'

/** In order of dependency: the hooks and event handlers of earlier mixins run first. */
const rootMixins = [
  whenTrigger,
  _api,
  _notifications,
  _user,
  _users,
  _messages,
  historyAhead,
  _patients,
  _orgs,
  _orgPosts,
  _orgPatients,
  _integrations,
  _teams,
  _teamLevels,
  _cases,
  _rtc,
  adminRootMixin,
  _files,
  windowState,
  rootUiStateMixin,
  loader,
  lastViewedMixin,
  loginLifecycleMixin,
  notifications,
  notificationCenterMixin,
  leftErrandsMixin(() => import('./errands')),
  systemMessages,
  guestTeamsAccessMixin,
  pwaInstallMixin,
  modals,
  topBarMixin,
  darkMode,
  createSharedMixin(() => import('@/devtools/start')),
  appSharedMixin,
]

/** Gives the mixins of the root store for this configuration. */
export function createRootMixins(config: Config): object[] {
  const { appType, iOS } = config.buildInfo
  // The choice is 'inline' only if both conditions hold: an app type of 'app' and a truthy `iOS`.
  // A 'web' build on iOS therefore passes 'shared'. The result is written into the caller's own
  // object, and this must happen before the next line hands that object to its mixin.
  config.threadType = threadTypeOr(appType === 'app' && iOS ? 'inline' : 'shared')
  // Vue runs the hooks of mixins in list order, so the configuration must stay first for the hooks
  // of the others to find it in place.
  return [configMixin(config), ...rootMixins]
}
