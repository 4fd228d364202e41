import type { FieldState } from './form'

/** Tidies a name that was typed: names have letters of every language, digits, blanks, apostrophes and hyphens. */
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

/** Tidies a name in a form. */
export function tidyName<Name extends string>(form: Record<Name, string | null>, name: Name): void {
  const field = { $value: form[name] }
  normalizeName(field)
  form[name] = field.$value
}
