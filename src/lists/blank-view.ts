import type { RouteRecordRaw } from 'vue-router'

/** A route whose screen is not there yet. */
export const blankPage = (path: string, name?: string): RouteRecordRaw => ({
  path,
  name,
  component: () => import('./BlankPage.vue'),
})
