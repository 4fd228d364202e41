/** One entry of an options menu. */
export interface MenuOption {
  /** Markup; names in it are escaped by who puts them there. */
  text: string
  /** The class of an icon. */
  icon?: string
  subtext?: string
  /** Draws a line above the entry. */
  divider?: boolean
  /** Leaves the entry out. */
  disabled?: boolean
  tap?(event: Event): unknown
}
