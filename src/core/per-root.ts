import { toRaw } from 'vue'
import type { Root } from './root'

/**
 * Gives a function that makes a value once for each root. For state that no view follows, such as timers.
 * With `besides`, the value belongs to another object, such as a store's list, which sign-out replaces.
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

/** Gives an object that stands for the current user's time on this page. The next user gets another one. */
export const userAt = (root: Root): object => stays(root).current

/** Gives a function that tells whether the user is still the same as now. */
export function stayAt(root: Root): () => boolean {
  const user = userAt(root)
  return () => userAt(root) === user
}

/** Called at sign-out when the stores no longer hold data of the last user. */
export const nextUser = (root: Root): void => void (stays(root).current = {})

/** Like `perRoot`, but the value is made anew for the next user. */
export const perUser = <T>(make: (root: Root) => T): ((root: Root) => T) => perRoot(make, userAt)
