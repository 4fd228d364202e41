import { isSame } from './plain'
import { searchable } from './text'

/** Removes every element equal to one of the values, in place. */
export function remove<T>(list: T[], ...values: T[]): T[] {
  for (let i = list.length - 1; i >= 0; i--) if (values.includes(list[i]!)) list.splice(i, 1)
  return list
}

export const unique = <T>(list: Iterable<T>): T[] => [...new Set(list)]

/**
 * Inserts or updates items by a key field, for lists without a record type. "mergeReplace" replaces the old
 * item by a merged copy, "assign" changes the old item, and without a mode the new item replaces it.
 */
export function upsert<T extends object>(
  list: T[],
  item: T | T[],
  key: keyof T,
  mode?: 'mergeReplace' | 'assign',
): void {
  if (Array.isArray(item)) return item.forEach((one) => upsert(list, one, key, mode))
  if (!key) throw new Error('Upsert requires a key value')
  const index = list.findIndex((known) => known[key] === item[key])
  const known = list[index]
  if (!known) list.push(item)
  else if (isSame(known, item)) return
  else if (mode === 'assign') Object.assign(known, item)
  else list[index] = mode === 'mergeReplace' ? { ...known, ...item } : item
}

const searchText = (item: unknown, fields?: string[]): string => {
  if (typeof item === 'string') return item
  if (!isPlainObj(item)) return ''
  return Object.entries(item)
    .filter(([field]) => !fields || fields.includes(field))
    .map(([, value]) => value ?? '')
    .join(' ')
}

/** Gives a function that tells whether a `searchable` text contains every word of the query. */
export function wordSearch(query?: string | null): (text: string) => boolean {
  const words = searchable(query ?? '')
    .trim()
    .split(/\s+/)
  return (text) => words.every((word) => text.includes(word))
}

/** Keeps the texts or records in which every word of the query occurs. */
export function dumbSearch<T>(list: T[], query?: string | null, fields?: string[]): T[] {
  const isFound = wordSearch(query)
  return list.filter((item) => isFound(searchable(searchText(item, fields))))
}

/** Whether the value is a plain object, not an array, a date or an instance of another class. */
export const isPlainObj = (value: unknown): value is Record<string, unknown> =>
  !!value && typeof value === 'object' && Object.getPrototypeOf(value) === Object.prototype

/**
 * Makes a view for editing a record without changing it: reading gives the edited value or the default,
 * writing stores the value in the owner's field `name`.
 */
export function mappedSetter<D extends object, N extends string>(
  defaults: D,
  owner: Record<N, Partial<D>>,
  name: N,
): D {
  const view = { ...owner[name] } as D
  for (const field of Object.keys(defaults) as (keyof D)[]) {
    Object.defineProperty(view, field, {
      enumerable: true,
      configurable: true,
      get: () => {
        const edited = owner[name][field]
        return edited === undefined ? defaults[field] : edited
      },
      set: (value: D[keyof D]) => {
        owner[name] = JSON.parse(JSON.stringify({ ...owner[name], [field]: value }))
      },
    })
  }
  return view
}
