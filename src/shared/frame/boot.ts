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

/** What the starts of all apps of the client have in common. */

declare global {
  /** The code has arrived; the page's own script waits for it. */
  var bootComplete: boolean
  /** The page's own script asks whether to try again. */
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

/** How the socket's worker runs: as usual, unless a tester has forced it into the page. */
export function threadTypeOr(usual: ThreadType): ThreadType {
  persistPatch(forcedInline, forcedInline, persist)
  if (!persist.getItem(forcedInline)) return usual
  console.warn(`The socket runs in the page: ${forcedInline} is set`)
  return 'inline-fn'
}

/** The first of all slices. */
export const configMixin = (config: Config) => ({
  beforeCreate(this: ConfigStore) {
    Object.assign(this, { config, buildInfo: config.buildInfo, initPath: config.initPath })
  },
})

/** Without a word, the press that needed the part would seem to do nothing. */
function tellMissingParts(root: Root) {
  const { $toaster } = root
  const reload = async () => void ((await mayReload(root)) && location.reload())

  let notice: ToastHandle | undefined
  onMissingPart(() => {
    if (notice && !notice.disposed()) return
    // The files of an old release are gone for good, and some browsers never ask again for a script that failed.
    const offer = { text: 'Reload', onClick: reload }
    notice = $toaster.error(
      'A part of Zozi could not be loaded. Please check your connection and try again.',
      { action: navigator.onLine ? [offer, $toaster.CLOSE_ACTION] : $toaster.CLOSE_ACTION },
    )
  })
}

/** What the root does first when it is created. The session is restored as soon as the page is `ready` for it. */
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
 * Some browsers never ask again for a script that failed, but a new page does. Whoever is asked to try again
 * loses what this browser keeps for them, so this comes first.
 */
async function firstScreenFailed(failure: unknown): Promise<void> {
  const isSecondTime = persist.getItem(restarted, false, { sessionStorage })
  if (isSecondTime || !(await canLoad())) return bootFailed(failure)
  persist.setItem(restarted, true, { sessionStorage })
  location.reload()
}

/** Reports what went wrong, and lets the user try again. */
export function bootFailed(failure: unknown): void {
  console.error('Zozi could not start', failure)
  const { message, stack } = failure instanceof Error ? failure : { message: String(failure) }
  const report = { user_uid: null, message, stack, meta: { version: buildInfo.hash } }
  askServer(`${buildInfo.apiHost}/api/debug`, report).catch(() => {})
  // A page that is being left fails too; it does not live that long.
  setTimeout(() => globalThis.offerRetry?.(), 1000)
}
