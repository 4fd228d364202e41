import type { FieldState } from './form'

/**
 * Normalises a name: allows only letters of all languages, digits, spaces, apostrophes and hyphens, and
 * capitalises the first letter.
 */
export function normalizeName(field?: Pick<FieldState, '$value'>): void {
  if (typeof field?.$value !== 'string') return
  const name = field.$value
    .normalize()
    .replaceAll('’', "'")
    .replace(/[^\p{L}\p{M}\d '-]/gu, '')
    .trim()
  const [first = ''] = name
  field.$value = first.toUpperCase() + name.slice(first.length)
}

/** Normalises a name in a form. */
export function tidyName<Name extends string>(form: Record<Name, string | null>, name: Name): void {
  const field = { $value: form[name] }
  normalizeName(field)
  form[name] = field.$value
}
