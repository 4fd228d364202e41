/*
 * Creates the router from the routes of all sections and adds what the app needs beyond Vue
 * Router: lookup tables by route name and two ways to leave a page. Both ways set the transition
 * before they navigate, because the guard that chooses transitions keeps a value it finds. The
 * history object is shared with that guard and published globally.
 */
import type { RouteRecordRaw } from 'vue-router'
import { createRouter, createWebHistory } from 'vue-router'
import { accountRoutes } from '@/account/account-routes'
import { authRoutes } from '@/account/routes'
import { adminRoutes } from '@/admin/routes'
import { casesRoutes } from '@/cases/routes'
import { followDestination } from '@/core/destination'
import { loadScreensPatiently } from '@/core/lazy'
import { demoRoutes } from '@/devtools/routes'
import { messagesRoutes } from '@/messages/routes'
import { orgRoutes } from '@/orgs/routes'
import { patientsRoutes } from '@/patients/routes'
import { loadMoreIcons } from '@/shared/frame/more-icons'
import { teamsRoutes } from '@/teams/routes'
import { followTransitions } from './route-transitions'
import type { AppRouter } from './routing'

/**
 * Vue Router ranks routes by how specific they are, so the catch-all gets just the addresses that
 * no other route matches.
 */
const routes: RouteRecordRaw[] = [
  ...authRoutes,
  ...messagesRoutes,
  ...patientsRoutes,
  ...casesRoutes,
  ...teamsRoutes,
  ...orgRoutes,
  ...accountRoutes,
  ...adminRoutes,
  ...demoRoutes,
  { path: '/:catchAll(.*)', redirect: '/' },
]

/** The router of the main app, without its guards. */
export function createAppRouter(): AppRouter {
  const history = createWebHistory()
  const router = createRouter({ history, routes })
  loadScreensPatiently(router)
  followDestination(router)
  // The first load has only the icons of the conversations. The others are loaded with the next screen.
  router.beforeEach(({ matched, meta }) => {
    // A lazy view is a function until it has been loaded, so this is true for a screen whose code
    // is yet to be fetched.
    const isLater = matched.some(({ components }) => typeof components?.default === 'function')
    if (isLater && !meta.noLoginRequired) loadMoreIcons()
  })
  const customRouteData = followTransitions(router, history)
  globalThis._history = history

  // The tables are computed once from the routes known now. A route added later would be missing
  // from them.
  return Object.assign(router, {
    customRouteData,
    adminAuths: Object.fromEntries(
      router.getRoutes().flatMap(({ name, meta }) => (meta.adminAuths ? [[name, meta.adminAuths]] : [])),
    ),
    neverKeepAlive: router
      .getRoutes()
      .filter(({ meta }) => meta.neverKeepAlive)
      .map(({ name }) => String(name)),

    back(path = '/', method: 'push' | 'replace' = 'push') {
      customRouteData.transition = 'bwd'
      // `go` returns nothing, so a caller can await the navigation only when the path is opened
      // instead.
      return history.state.back ? history.go(-1) : router[method](path)
    },

    async remove(path: string) {
      customRouteData.transition = 'bwd'
      if (history.state.back) {
        // The history goes back asynchronously. With `false` the router does not open that page.
        const isBack = new Promise((resolve) => window.addEventListener('popstate', resolve, { once: true }))
        history.go(-1, false)
        await isBack
      }
      // This must wait for the step back: replacing earlier would overwrite the entry of the page
      // being left. With entries A and B, removing B goes to A and then puts the path in place of
      // A. Without an earlier entry, the current one is replaced.
      await router.replace(path)
    },
  })
}
