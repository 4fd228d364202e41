/** Attributes and handlers that `RowsEditor` gives to each row. */
export interface RowTools {
  class: object
  'data-place': number
  /** For the `GripButton` that moves the row. */
  grip: object
  /** The next press on its `TrashButton` deletes it. */
  isArmed: boolean
  onRemove(event: MouseEvent): void
}
