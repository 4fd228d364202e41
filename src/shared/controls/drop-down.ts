import type { TooltipOptions } from './tooltip'

/** One item of a drop-down, identified by its slug. */
export interface DropDownItem {
  /** Markup; may hold a count badge. */
  text: string
  slug?: string | null
  /** Shown when nothing else is selected, and not listed. */
  default?: boolean
  icon?: string
  class?: string
  exclude?: 'all' | 'desktop-dropdown' | null
  otherActions?: {
    icon: string
    text?: string
    click?(event: Event): unknown
    tooltipOptions?: TooltipOptions
  }[]
}
