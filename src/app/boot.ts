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
  // An error in a slice stops the start, until the error reporting is set up.
  app.config.throwUnhandledErrorInProduction = true
  sharedGlobalAppRegistrations(app, globalComponents)
  // `use` starts the first navigation, which reads its guards in a later task. `mount` installs them, so no
  // `await` may come in between.
  app.use(router)
  app.mount('#app')
}
