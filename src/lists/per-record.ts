import type { ComputedRef } from 'vue'
import { computed, toRaw } from 'vue'

/**
 * What a filter asks about a record, such as the text that is searched: worked out once for each record,
 * and again when something changes that it was made from. A key press finds it ready for thousands.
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
