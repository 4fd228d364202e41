import type { RouteRecordRaw, Router } from 'vue-router'
import { createRouter, createWebHistory } from 'vue-router'
import { followDestination } from '@/core/destination'
import { lazy, loadScreensPatiently } from '@/core/lazy'
import type * as Inside from './inside'
import GuestSignIn from './sign-in/GuestSignIn.vue'

type LoadInside = () => Promise<typeof Inside>

export interface GuestRouter extends Router {
  /** Loads the parts that only signed-in guests see. */
  loadInside: LoadInside
  /** Goes one step back, or to the path if this page was opened directly. */
  back(path?: string, method?: 'push' | 'replace'): unknown
}

declare module 'vue-router' {
  interface RouteMeta {
    /** Guests who are not signed in see the view "auth" instead. */
    authedRoute?: boolean
  }
}

const withGuestAuthView = ({ path, name, component, meta }: RouteRecordRaw): RouteRecordRaw => ({
  path,
  name,
  components: { default: component!, auth: GuestSignIn },
  meta: { ...meta, authedRoute: true },
})

const routes = (loadInside: LoadInside): RouteRecordRaw[] => [
  { path: '/', name: 'GuestIndex', component: () => import('./GuestIndex.vue') },
  // The group is "new" or "patient" while the guest starts a chat.
  withGuestAuthView({
    path: '/chat/:team_uid/:group_uid',
    name: 'GuestCaseThread',
    // Loaded on display, so that the sign-in page does not wait for it.
    component: lazy(async () => (await loadInside()).GuestChatThread),
  }),
  { path: '/:catchAll(.*)', redirect: '/' },
]

export function createGuestRouter(loadInside: LoadInside): GuestRouter {
  const history = createWebHistory()
  const router = createRouter({ history, routes: routes(loadInside) })
  loadScreensPatiently(router)
  followDestination(router)
  globalThis._history = history
  return Object.assign(router, {
    loadInside,
    back: (path = '/', method: 'push' | 'replace' = 'push') =>
      history.state.back ? history.go(-1) : router[method](path),
  })
}

/** Gives the link as a path if it leads to a chat, otherwise undefined. */
export function chatPathIn(router: Router, link: unknown): string | undefined {
  if (typeof link !== 'string' || !/^\/[^/\\]/.test(link)) return undefined
  const { name, path } = router.resolve(link)
  return name === 'GuestCaseThread' ? path : undefined
}
