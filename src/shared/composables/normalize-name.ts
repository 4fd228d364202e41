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
