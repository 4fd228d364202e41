/** How a row of a list of people, teams or organisations stands there. The rows hand it on to `PickerRow`. */
export interface RowState {
  /** Missing where nothing is chosen. */
  selected?: boolean
  /** A text says why it cannot be chosen. */
  disabled?: boolean | string
  /** In place of the mark that tells whether the row is chosen. */
  icon?: string
  /** Chosen outside the user's own organisations. */
  warnExternal?: boolean
  /** Without it the row is no button. */
  onClick?: (event: MouseEvent) => void
}
