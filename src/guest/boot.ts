import type { Component } from 'vue'
import { createApp } from 'vue'
import { localStorageSupport } from '@/core/error-reporting'
import { useI18nActions } from '@/core/region'
import { createConfig, startRoot } from '@/shared/frame/boot'
import { sharedGlobalAppRegistrations } from '@/shared/frame/registrations'
import AppGuest from './AppGuest.vue'
import { mainAppHostOf } from './main-app-host'
import type { GuestRoot } from './root'
import { guestRootMixins } from './root-mixins'
import { createGuestRouter } from './router'
import { followVisualViewport } from './visual-viewport'

export async function bootGuestApp(): Promise<void> {
  const config = createConfig()
  config.mainAppHost = mainAppHostOf(config.host)
  await useI18nActions(config).checkRegion()
  if (!localStorageSupport.can) {
    const notice = localStorageSupport.createNotice()
    // Offers the page in a window of its own, because many browsers block storage only for embedded pages.
    if (window.self !== window.top)
      notice.insertAdjacentHTML('beforeend', '<a href="" target="_blank">Open in a new window</a>')
    return document.body.append(notice)
  }

  if (config.buildInfo.iOS === 'iPhone') followVisualViewport()
  const router = createGuestRouter(async () => {
    const inside = await import('./inside')
    for (const [name, component] of Object.entries(inside.globalComponents))
      if (!app.component(name)) app.component(name, component)
    return inside
  })
  const app = createApp({
    ...(AppGuest as Component),
    mixins: guestRootMixins(config),

    created(this: GuestRoot) {
      // Waits for the team of the link, because it decides which region's server knows the guest.
      startRoot(
        this,
        app,
        router.isReady().then(() => this.currentTeamAnswer),
      )
    },
  })
  app.config.throwUnhandledErrorInProduction = true
  sharedGlobalAppRegistrations(app)
  app.use(router)
  app.mount('#app')
}
