import { adminRootMixin } from '@/admin/store'
import type { Config, ThreadType } from '@/core/config'
import { pushKey } from '@/core/deployment'
import { whenTrigger } from '@/core/event-bus'
import { persist } from '@/core/persist'
import { persistPatch } from '@/core/persist-migrations'
import type { ConfigStore } from '@/core/root'
import { _api } from '@/core/store/api'
import { _rtc } from '@/core/store/calls'
import { _cases } from '@/core/store/cases'
import { _files } from '@/core/store/files'
import { _integrations } from '@/core/store/integrations'
import { _messages } from '@/core/store/messages'
import { _orgs } from '@/core/store/orgs'
import { _patients } from '@/core/store/patients'
import { _teams } from '@/core/store/teams'
import { _notifications } from '@/core/store/unreads'
import { _user } from '@/core/store/user'
import { _users } from '@/core/store/users'
import { windowState } from '@/core/store/window'
import { appSharedMixin, createSharedMixin } from '@/shared/store/app-shared'
import { darkMode } from '@/shared/store/dark-mode'
import { loader } from '@/shared/store/loader'
import { modals } from '@/shared/store/modals'
import { notifications } from '@/shared/store/notifications'
import { systemMessages } from '@/shared/store/system-messages'
import { guestTeamsAccessMixin } from './store/guest-teams'
import { lastViewedMixin } from './store/last-viewed'
import { loginLifecycleMixin } from './store/login-lifecycle'
import { notificationCenterMixin } from './store/notification-center'
import { pwaInstallMixin } from './store/pwa-install'
import { rootUiStateMixin } from './store/ui-state'

/** Each may rely on those before it: their hooks run first, and so do their handlers of an event. */
const rootMixins = [
  whenTrigger,
  _api,
  _notifications,
  _user,
  _users,
  _messages,
  _patients,
  _orgs,
  _integrations,
  _teams,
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
  systemMessages,
  guestTeamsAccessMixin,
  pwaInstallMixin,
  modals,
  darkMode,
  createSharedMixin,
  appSharedMixin,
]

function threadTypeFor({ buildInfo }: Config): ThreadType {
  const forced = 'FORCE_INLINE_WORKER'
  persistPatch(forced, forced, persist)
  if (persist.getItem(forced)) {
    console.warn(`The socket runs in the page: ${forced} is set`)
    return 'inline-fn'
  }
  return buildInfo.appType === 'app' && buildInfo.iOS ? 'inline' : 'shared'
}

/** Everything that makes up the root store, for this configuration. */
export function createRootMixins(config: Config): object[] {
  Object.assign(config, {
    host: config.host.replace(/\/$/, ''),
    pushKey,
    threadType: threadTypeFor(config),
  })
  const configMixin = {
    beforeCreate(this: ConfigStore) {
      Object.assign(this, { config, buildInfo: config.buildInfo, initPath: config.initPath })
    },
  }
  return [configMixin, ...rootMixins]
}
