/** The state of a list row, which the rows pass on to `PickerRow`. */
export interface RowState {
  /** Undefined in lists without a selection. */
  selected?: boolean
  /** True or a reason if the row cannot be selected. */
  disabled?: boolean | string
  /** Replaces the icon that shows whether the row is selected. */
  icon?: string
  /** The row is selected and outside the user's own organisations. */
  warnExternal?: boolean
  /** Makes the row a button. */
  onClick?: (event: MouseEvent) => void
}
