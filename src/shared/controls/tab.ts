import type { RouteLocationAsRelativeGeneric, RouteLocationAsPathGeneric } from 'vue-router'

export interface Tab {
  slug: string
  /** Markup. */
  title: string
  /** Shown as a badge unless it is 0. */
  count?: number
  class?: string
  /** Name of the button in the activity log; by default made from the slug. */
  qe?: string
  /** Leaves the tab out. */
  disabled?: boolean
  fn?(event: Event): unknown
  route?: string | RouteLocationAsRelativeGeneric | RouteLocationAsPathGeneric
}
