import type { Component } from 'vue'
import type { Picked } from './picker'

/** Props of a form field that it does not pass on to its picker. */
export interface PickerFieldProps {
  /** Uids that cannot be removed. */
  lockedDeleteItems?: string[]
  /** Shown after the picker has been open. */
  invalid?: boolean
  required?: boolean
  readonly?: boolean
}

/** A selected item and the component of its row. */
export interface PickedItem {
  uid: string
  name?: string | null
  row: Component
  props: object
  isLocked?: boolean
  /** "Team" or "User" if it is outside the user's own organisations. */
  external?: string | false
}

/**
 * Gives the selected items, newest first. Ignores empty uids, which records without a selection can contain.
 */
export const pickedItems = (
  picked: Picked | undefined,
  { lockedDeleteItems }: PickerFieldProps,
  draw: (uid: string) => Omit<PickedItem, 'uid' | 'isLocked'>,
): PickedItem[] =>
  [picked ?? []]
    .flat()
    .filter(Boolean)
    .reverse()
    .map((uid) => ({ uid, isLocked: lockedDeleteItems?.includes(uid), ...draw(uid) }))

/** Gives the value without the removed item. */
export const without = <Value extends Picked>(value: Value | undefined, uid: string) =>
  (Array.isArray(value) ? value.filter((one) => one !== uid) : null) as Value

/** Gives the props for the picker. */
export function forPicker<Props extends PickerFieldProps>(props: Props): Omit<Props, keyof PickerFieldProps> {
  const { lockedDeleteItems, invalid, required, readonly, ...others } = props
  return others
}
