import { toRaw } from 'vue'
import type { Root } from './root'

/**
 * What a slice keeps for each root and no view follows: queues, timers, marks.
 * Kept beside a store's list, it begins anew when sign-out replaces the list.
 */
export function perRoot<T>(
  make: (root: Root) => T,
  besides: (root: Root) => object = (root) => root,
): (root: Root) => T {
  const made = new WeakMap<object, T>()
  return (root) => {
    const owner = toRaw(besides(root))
    const known = made.get(owner)
    if (known) return known
    const fresh = make(root)
    made.set(owner, fresh)
    return fresh
  }
}
