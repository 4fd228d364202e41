import type { RouteRecordRaw } from 'vue-router'

/** Gives a route with an empty page. */
export const blankPage = (path: string, name?: string): RouteRecordRaw => ({
  path,
  name,
  component: () => import('./BlankPage.vue'),
})
