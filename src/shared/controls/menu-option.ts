/** One entry of an options menu. */
export interface MenuOption {
  /** Markup; the caller escapes the names in it. */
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
