import { isRef, toRaw, unref } from 'vue'

const plain = (value: unknown) => toRaw(unref(value))

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Gives a deep copy without reactivity. Only for lists and records. */
export function deepToRaw<T>(value: T): T
export function deepToRaw(value: unknown): unknown {
  if (isRef(value)) return deepToRaw(value.value)
  const source = plain(value)
  if (Array.isArray(source)) return source.map(deepToRaw)
  if (!isObject(source)) return source
  return Object.fromEntries(Object.entries(source).map(([name, field]) => [name, deepToRaw(field)]))
}

/**
 * Whether two values have equal content, whatever the order of their fields. An undefined field counts as
 * missing, because the server does not get it. A view that compares follows both values.
 */
export function isSame(one: unknown, other: unknown): boolean {
  const a = unref(one)
  const b = unref(other)
  if (a === b) return true
  if (Array.isArray(a) && Array.isArray(b))
    return a.length === b.length && a.every((item, index) => isSame(item, b[index]))
  if (!isObject(a) || !isObject(b)) return false
  return (
    Object.keys(a).every((name) => isSame(a[name], b[name])) &&
    Object.keys(b).every((name) => Object.hasOwn(a, name) || b[name] === undefined)
  )
}

export const anyDifference = (one: unknown, other: unknown): boolean => !isSame(one, other)
