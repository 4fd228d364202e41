import { isRef, toRaw, unref } from 'vue'

const plain = (value: unknown) => toRaw(unref(value))

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** A copy that shares nothing with its source and of which nobody is told. Only for lists and records. */
export function deepToRaw<T>(value: T): T
export function deepToRaw(value: unknown): unknown {
  if (isRef(value)) return deepToRaw(value.value)
  const source = plain(value)
  if (Array.isArray(source)) return source.map(deepToRaw)
  if (!isObject(source)) return source
  return Object.fromEntries(Object.entries(source).map(([name, field]) => [name, deepToRaw(field)]))
}

/**
 * Whether two values hold the same, whatever the order of their fields. One that is undefined is none, as for the
 * server. A view that compares follows both.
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
