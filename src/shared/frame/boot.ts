import type { App } from 'vue'
import { buildInfo } from '@/core/build-info'
import type { Config, ThreadType } from '@/core/config'
import { pushKey } from '@/core/deployment'
import { localStorageSupport, safeCleanLocalStorage, setupErrorReporting } from '@/core/error-reporting'
import { askServer } from '@/core/http'
import { firstScreenIsThere, onMissingPart } from '@/core/lazy'
import { persist } from '@/core/persist'
import { persistPatch } from '@/core/persist-migrations'
import type { ConfigStore, Root } from '@/core/root'
import { workerFilePath } from '@/core/socket/channel'
import { forcedInline } from '@/core/socket/early'
import { mayReload } from '../forms/unsaved-work'
import { canLoad } from './fresh-page'
import { initPath, previousHash } from './start-values'
import type { ToastHandle } from './notifications/toaster'

/** Startup code that all apps of the client share. */

declare global {
  /** Set once the code has loaded; the page's own script waits for it. */
  var bootComplete: boolean
  /** Defined by the page's own script: asks the user whether to try again. */
  var offerRetry: (() => void) | undefined
}

export function createConfig(): Config {
  const { host, actualHost, staticHost, isProdHost } = buildInfo
  return {
    host: host.replace(/\/$/, ''),
    apiHost: '',
    actualHost,
    staticHost,
    isProdHost,
    buildInfo,
    initPath,
    workerFile: workerFilePath,
    purgeOnInit: !!previousHash && previousHash !== buildInfo.hash,
    pushKey,
  }
}

/**
 * Gives the thread type of the socket's worker: the usual one, unless a tester has forced it into the page.
 */
export function threadTypeOr(usual: ThreadType): ThreadType {
  persistPatch(forcedInline, forcedInline, persist)
  if (!persist.getItem(forcedInline)) return usual
  console.warn(`The socket runs in the page: ${forcedInline} is set`)
  return 'inline-fn'
}

/** Sets the config on the root. Must be the first slice. */
export const configMixin = (config: Config) => ({
  beforeCreate(this: ConfigStore) {
    Object.assign(this, { config, buildInfo: config.buildInfo, initPath: config.initPath })
  },
})

/**
 * Tells the user when a part of the client cannot be loaded, because the press that needed it has no effect.
 */
function tellMissingParts(root: Root) {
  const { $toaster } = root
  const reload = async () => void ((await mayReload(root)) && location.reload())

  let notice: ToastHandle | undefined
  onMissingPart(() => {
    if (notice && !notice.disposed()) return
    // A reload helps if the files belong to an old release, or if the browser never requests a failed script
    // again.
    const offer = { text: 'Reload', onClick: reload }
    notice = $toaster.error(
      'A part of Zozi could not be loaded. Please check your connection and try again.',
      { action: navigator.onLine ? [offer, $toaster.CLOSE_ACTION] : $toaster.CLOSE_ACTION },
    )
  })
}

/** Runs first when the root is created. The session is restored once `ready` resolves. */
export function startRoot(root: Root, app: App, ready: Promise<unknown>): void {
  setupErrorReporting(root, app)
  tellMissingParts(root)
  ready.then(() => {
    persist.removeItem(restarted, { sessionStorage })
    root.trigger('router-ready', root.$route)
    firstScreenIsThere()
  }, firstScreenFailed)

  if (localStorageSupport.exceeded) {
    consoleReport('localStorage space exceeded', 'error', localStorageSupport.exceeded)
    safeCleanLocalStorage()
  }
  if (!root.config.isProdHost) Object.defineProperty(globalThis, 'app', { value: app })
}

const restarted = 'startedAnew'

/**
 * Reloads the page once, because some browsers never request a failed script again. The user is asked to try
 * again only after that, because this clears what the browser has stored for them.
 */
async function firstScreenFailed(failure: unknown): Promise<void> {
  const isSecondTime = persist.getItem(restarted, false, { sessionStorage })
  if (isSecondTime || !(await canLoad())) return bootFailed(failure)
  persist.setItem(restarted, true, { sessionStorage })
  location.reload()
}

/** Reports the failure to the server and lets the user try again. */
export function bootFailed(failure: unknown): void {
  console.error('Zozi could not start', failure)
  const { message, stack } = failure instanceof Error ? failure : { message: String(failure) }
  const report = { user_uid: null, message, stack, meta: { version: buildInfo.hash } }
  askServer(`${buildInfo.apiHost}/api/debug`, report).catch(() => {})
  // Requests also fail while the user leaves the page, but then the page is gone before the delay ends.
  setTimeout(() => globalThis.offerRetry?.(), 1000)
}
