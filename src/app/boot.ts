import type { Component } from 'vue'
import { createApp } from 'vue'
import { buildInfo } from '@/core/build-info'
import type { Config } from '@/core/config'
import { localStorageSupport, safeCleanLocalStorage, setupErrorReporting } from '@/core/error-reporting'
import { askServer } from '@/core/http'
import { useI18nActions } from '@/core/region'
import type { MainRoot } from '@/core/root'
import { workerFilePath } from '@/core/socket'
import { sharedGlobalAppRegistrations } from '@/shared/registrations'
import { initPath, previousHash } from '@/shared/start-values'
import type { ToastHandle } from '@/shared/toaster'
import App from './App.vue'
import { installRouteGuards } from './guards'
import { hideSplashScreen, runLiveUpdate } from './phone-start'
import { createRootMixins } from './root-mixins'
import { createAppRouter } from './router'

declare global {
  /** The page's own script asks whether to try again. */
  var offerRetry: (() => void) | undefined
}

function createConfig(): Config {
  const { host, actualHost, staticHost, isProdHost } = buildInfo
  return {
    host,
    apiHost: '',
    actualHost,
    staticHost,
    isProdHost,
    buildInfo,
    initPath,
    workerFile: workerFilePath,
    purgeOnInit: !!previousHash && previousHash !== buildInfo.hash,
  }
}

export async function bootApp(): Promise<void> {
  const config = createConfig()
  await useI18nActions(config).checkRegion()

  if (!localStorageSupport.can) {
    if (buildInfo.appType === 'app') void hideSplashScreen()
    document.body.append(localStorageSupport.createNotice())
    return
  }

  const router = createAppRouter()
  const app = createApp({
    ...(App as Component),
    mixins: createRootMixins(config),

    created(this: MainRoot) {
      setupErrorReporting(this, app)
      installRouteGuards(router, this)
      // Screens and modals load when they are first opened: without a word the press would seem to do nothing.
      let notice: ToastHandle | undefined
      window.addEventListener('vite:preloadError', () => {
        if (notice && !notice.disposed()) return
        notice = this.$toaster.error(
          'A part of Zozi could not be loaded. Please check your connection and reload the page.',
        )
      })
      if (buildInfo.appType === 'app') {
        void hideSplashScreen(this)
        void runLiveUpdate()
      }
      router.isReady().then(() => this.trigger('router-ready', router.currentRoute.value), bootFailed)

      if (localStorageSupport.exceeded) {
        consoleReport('localStorage space exceeded', 'error', localStorageSupport.exceeded)
        safeCleanLocalStorage()
      }
      if (!config.isProdHost) Object.defineProperty(globalThis, 'app', { value: app })
    },
  })
  // Until errors are reported, a slice that fails ends the start.
  app.config.throwUnhandledErrorInProduction = true
  sharedGlobalAppRegistrations(app)
  // The first navigation starts here and asks for its guards after the current work. Nothing may wait before the root has installed them.
  app.use(router)
  app.mount('#app')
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
