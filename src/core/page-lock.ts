/** Holds a lock until the work settles or the page closes. */
export function holdLock(name: string, work: Promise<unknown>): void {
  const isOver = work.catch(() => {})
  // Pages loaded over plain HTTP have no locks.
  navigator.locks?.request(name, () => isOver).catch(() => {})
}

/** Runs `look` unless a page still holds the lock. */
export const ifLeft = async <T>(name: string, look: () => Promise<T>): Promise<T | undefined> =>
  navigator.locks
    ? navigator.locks.request(name, { ifAvailable: true }, (lock) => (lock ? look() : undefined))
    : look()
