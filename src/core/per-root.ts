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

const stays = perRoot(() => ({ current: {} }))

/** Stands for the stay of one person at the page: whoever signs in next has another one. */
export const userAt = (root: Root): object => stays(root).current

/** Tells later whether the person who is here now still is. */
export function stayAt(root: Root): () => boolean {
  const user = userAt(root)
  return () => userAt(root) === user
}

/** To be called when nothing of the last user is left in the stores. */
export const nextUser = (root: Root): void => void (stays(root).current = {})

/** As `perRoot`, but it begins anew for whoever signs in next. */
export const perUser = <T>(make: (root: Root) => T): ((root: Root) => T) => perRoot(make, userAt)
