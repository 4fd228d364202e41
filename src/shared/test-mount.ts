import { onTestFinished } from 'vitest'
import type { Component, ComponentPublicInstance } from 'vue'
import { createApp, h, reactive } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { whenTrigger } from '@/core/event-bus'
import type { MainRoot } from '@/core/root'
import { sanitizeHTML } from '@/core/sanitize'
import { globalComponents } from './frame/global'

/** Gives the mounted component a router at "/". */
export const atHome = {
  beforeCreate(this: ComponentPublicInstance) {
    const routes = [{ path: '/:any*', component: {} }]
    if (this.$root === this)
      this.$.appContext.app.use(createRouter({ history: createMemoryHistory(), routes }))
  },
}

/** A router stub without guards. */
export const unguarded = { beforeEach: () => () => {}, beforeResolve: () => () => {} }

/**
 * Mounts one component below a root that has these members and real slices. Members that begin with `$` are
 * available in every component.
 */
export function mount<P extends object>(
  component: Component,
  given: P,
  members: object = {},
  slots?: Record<string, (scope: never) => unknown>,
  slices: object[] = [],
) {
  const props = reactive({ ...given }) as P
  const element = document.createElement('div')
  document.body.replaceChildren(element)
  const app = createApp({
    mixins: [
      {
        beforeCreate(this: { config: object }) {
          this.config = { apiHost: 'http://server.test', buildInfo: { appType: 'web' } }
        },
      },
      whenTrigger,
      { data: () => ({ clickGap: () => {}, userObj: {}, ...members }) },
      ...slices,
    ],
    render: () => h(component, { ...props }, slots),
  })
  Object.assign(app.config.globalProperties, { $shtml: sanitizeHTML, $route: { path: '/' } })
  for (const [name, member] of Object.entries(members))
    if (name.startsWith('$')) app.config.globalProperties[name] = member
  app.directive('tooltip', {})
  for (const [name, global] of Object.entries(globalComponents)) app.component(name, global)
  const root = app.mount(element) as unknown as MainRoot
  // Unmounts the component after the test, so that its timers end.
  onTestFinished(() => {
    if ('__vue_app__' in element) app.unmount()
  })
  return { app, root, props, element }
}
