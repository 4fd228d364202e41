import { nextTick } from 'vue'
import type { Toaster } from '../frame/notifications/toaster'

/** The validation state of a field. */
export interface FieldState {
  $invalid: boolean
  /** Null until something has been entered. */
  $value: unknown
  $rules: Record<string, { $valid: boolean }>
}

/** Gives the state of a field from the results of its rules. */
export const fieldState = ($value: unknown, rules: Record<string, boolean>): FieldState => ({
  $value,
  $invalid: Object.values(rules).includes(false),
  $rules: Object.fromEntries(Object.entries(rules).map(([name, $valid]) => [name, { $valid }])),
})

/** Whether any field of a form breaks a rule. */
export const anyInvalid = (fields: Record<string, FieldState>): boolean =>
  Object.values(fields).some((field) => field.$invalid)

/** A form rule: something other than blanks. */
export const isFilled = (value: unknown): boolean =>
  typeof value === 'string' ? !!value.trim() : value !== null && value !== undefined

/** A form rule: empty, or an e-mail address. */
export const isEmail = (value: string | null): boolean =>
  !value?.trim() || /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(value.trim())

/**
 * Gives "is-invalid" for a field that breaks a rule, and "is-null" for one that has not been filled in yet.
 */
export function fieldClassName(
  state: Pick<FieldState, '$invalid' | '$value'>,
  force?: unknown,
  prefix = '',
): string {
  const names = [(state.$invalid || force) && 'is-invalid', state.$value === null && 'is-null']
  return names
    .filter(Boolean)
    .map((name) => prefix + name)
    .join(' ')
}

/** Replaces the value of the listed fields if it is exactly `oldValue`. */
export function setValueIf<F extends object>(
  fields: F,
  value: unknown,
  oldValue: unknown,
  keys: (keyof F)[],
): void {
  for (const key of keys) if (fields[key] === oldValue) fields[key] = value as F[typeof key]
}

export function trimValues<F extends object>(fields: F, keys: (keyof F)[]): void {
  for (const key of keys) {
    const value = fields[key]
    if (typeof value === 'string') fields[key] = value.trim() as F[typeof key]
  }
}

/** Moves to the first wrong field, which may be out of view, once the form shows its errors. */
export async function focusError(form: ParentNode | null | undefined): Promise<void> {
  await nextTick()
  form?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus()
}

/** Tells the user that a form has errors, and moves to the first one. */
export function tellErrors({ $toaster }: { $toaster: Toaster }): void {
  $toaster.error('Please fix errors')
  void focusError(document.activeElement?.closest('form') ?? document)
}

/**
 * Whether the form can be sent. Otherwise the listed fields that have not been filled in are also shown as
 * invalid.
 */
export function passesRules<F extends object>(
  root: { $toaster: Toaster },
  rules: { $invalid: boolean },
  fields: F,
  keys: (keyof F)[],
): boolean {
  if (!rules.$invalid) return true
  setValueIf(fields, '', null, keys)
  tellErrors(root)
  return false
}

/** Prevents Enter in a field from sending a form whose result can't be undone. */
export function holdEnter(event: KeyboardEvent): void {
  if ((event.target as Element).matches('input, select')) event.preventDefault()
}

/** Prevents a held Enter key from sending the form, because the key was pressed for the previous one. */
export function holdRepeatedEnter(event: KeyboardEvent): void {
  if (event.key === 'Enter' && event.repeat) holdEnter(event)
}
