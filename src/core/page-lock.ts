/** Holds the name for as long as the work goes on and its page lives, however that ends. */
export function holdLock(name: string, work: Promise<unknown>): void {
  const isOver = work.catch(() => {})
  // Pages that came over plain HTTP have no locks.
  navigator.locks?.request(name, () => isOver).catch(() => {})
}

/** Gives nothing when a page is still at it. */
export const ifLeft = async <T>(name: string, look: () => Promise<T>): Promise<T | undefined> =>
  navigator.locks
    ? navigator.locks.request(name, { ifAvailable: true }, (lock) => (lock ? look() : undefined))
    : look()
