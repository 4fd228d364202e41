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

/** Compares what two values hold, whatever the order of their fields. */
export function anyDifference(one: unknown, other: unknown): boolean {
  const [a, b] = [plain(one), plain(other)]
  if (Array.isArray(a) && Array.isArray(b))
    return a.length !== b.length || a.some((item, index) => anyDifference(item, b[index]))
  if (!isObject(a) || !isObject(b)) return a !== b
  const names = Object.keys(a)
  return (
    names.length !== Object.keys(b).length ||
    names.some((name) => !Object.hasOwn(b, name) || anyDifference(a[name], b[name]))
  )
}
