import type { Component } from 'vue'
import type { Picked } from './picker'

/** What the field of a form is told besides what it hands on to its picker. */
export interface PickerFieldProps {
  /** These cannot be taken away. */
  lockedDeleteItems?: string[]
  /** Shown once the user has been at the picker. */
  invalid?: boolean
  required?: boolean
  readonly?: boolean
}

/** Something that was picked, and the row that draws it. */
export interface PickedItem {
  uid: string
  name?: string | null
  row: Component
  props: object
  isLocked?: boolean
  /** "Team", where it lies outside the user's own organisations. */
  external?: string | false
}

/** What the field holds, the latest choice first. One that was sent without a choice holds an empty text. */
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

/** What the field holds once one of the picked is taken away. */
export const without = <Value extends Picked>(value: Value | undefined, uid: string) =>
  (Array.isArray(value) ? value.filter((one) => one !== uid) : null) as Value

/** What the field hands on. */
export function forPicker<Props extends PickerFieldProps>(props: Props): Omit<Props, keyof PickerFieldProps> {
  const { lockedDeleteItems, invalid, required, readonly, ...others } = props
  return others
}
