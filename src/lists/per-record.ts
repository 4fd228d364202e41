import type { ComputedRef } from 'vue'
import { computed, toRaw } from 'vue'

/**
 * Caches what a filter needs from a record, for example its searchable text, and calculates it again only
 * when its data changes. So a key press can filter thousands of records quickly.
 */
export function perRecord<T extends object, V, Context extends unknown[]>(
  work: (record: T, ...context: Context) => V,
): (record: T, ...context: Context) => V {
  const made = new WeakMap<T, ComputedRef<V>>()
  return (record, ...context) => {
    const raw = toRaw(record)
    const known = made.get(raw) ?? computed(() => work(record, ...context))
    made.set(raw, known)
    return known.value
  }
}
