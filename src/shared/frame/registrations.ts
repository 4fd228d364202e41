import type { App, Component } from 'vue'
import { buildInfo } from '@/core/build-info'
import { externalUrls } from '@/core/deployment'
import { persist } from '@/core/persist'
import { $sanitizeHTMLPlugin, loadSanitizer } from '@/core/sanitize'
import { copyText } from '../controls/copy-text'
import { catchLostFocus } from '../controls/focus'
import { describeDevice } from './device'
import { loadMoreIcons } from './more-icons'
import { ToasterPlugin } from './notifications/toaster'
import { TooltipPlugin } from '../controls/tooltip'

/** Warnings and errors always print; the rest is for developers, who open the page with "?debug". */
function setUpConsole(app: App) {
  app.config.performance = location.search === '?debug'
  if (app.config.performance) return
  const silent = ['log', 'debug', 'info', 'time', 'timeLog', 'timeEnd'].map((name) => [name, () => {}])
  Object.assign(console, Object.fromEntries(silent))
}

const clipboardDirective = (element: HTMLElement) =>
  console.warn(
    '[ZOZI warn] DEPRECATED The clipboard directive is replaced by the global CopyText component:',
    '<CopyText text="copied">Copy</CopyText> or <CopyText>copied itself</CopyText>',
    element,
  )

/** What every app of the client installs before it is mounted. */
export function sharedGlobalAppRegistrations(app: App, components: Record<string, Component> = {}): void {
  setUpConsole(app)
  app.use(ToasterPlugin)
  app.directive('clipboard', clipboardDirective)
  app.use(TooltipPlugin, { ENABLED: buildInfo.appType === 'web' })
  app.use($sanitizeHTMLPlugin)
  app.provide('copyText', copyText)
  app.config.globalProperties.$persist = persist
  for (const [name, component] of Object.entries(components)) app.component(name, component)
  app.config.globalProperties.externalUrls = externalUrls
  catchLostFocus()
  void describeDevice()
  setTimeout(() => {
    void loadSanitizer()
    loadMoreIcons()
  }, 2000)
}
