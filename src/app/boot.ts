import type { Component } from 'vue'
import { createApp } from 'vue'
import { localStorageSupport } from '@/core/error-reporting'
import { useI18nActions } from '@/core/region'
import type { MainRoot } from '@/core/root'
import { createConfig, startRoot } from '@/shared/frame/boot'
import { globalComponents } from '@/shared/frame/global'
import { sharedGlobalAppRegistrations } from '@/shared/frame/registrations'
import App from './App.vue'
import { installRouteGuards } from './guards'
import { createRootMixins } from './root-mixins'
import { createAppRouter } from './router'

export async function bootApp(): Promise<void> {
  const phone = __PHONE_BUILD__ ? await import('./phone') : undefined
  const config = createConfig()
  await useI18nActions(config).checkRegion()

  if (!localStorageSupport.can) {
    void phone?.hideSplashScreen()
    document.body.append(localStorageSupport.createNotice())
    return
  }

  const router = createAppRouter()
  const app = createApp({
    ...(App as Component),
    mixins: createRootMixins(config),

    created(this: MainRoot) {
      startRoot(this, app, router.isReady())
      installRouteGuards(router, this)
      phone?.setupPhone(this)
    },
  })
  // Until errors are reported, a slice that fails ends the start.
  app.config.throwUnhandledErrorInProduction = true
  sharedGlobalAppRegistrations(app, globalComponents)
  // The first navigation starts here and asks for its guards after the current work. Nothing may wait before the root has installed them.
  app.use(router)
  app.mount('#app')
}
