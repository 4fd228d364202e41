import type { LoadState } from '@/core/records/people'
import type { MainRoot } from '@/core/root'

/** The longest time that a page waits for its record; it is checked again when that arrives later. */
const patience = 450

/** Settles when the record has arrived or cannot be had, and soon in any case. */
export function arrival(root: MainRoot, record: () => { _loadState: LoadState } | null): Promise<void> {
  const isSettled = () => record()?._loadState !== 'LOAD'
  // Before the session is restored nothing can arrive, and the session waits for the first page.
  if (!root.isInitialized || isSettled()) return Promise.resolve()
  return new Promise((resolve) => {
    const settle = () => {
      unwatch()
      clearTimeout(timer)
      resolve()
    }
    const unwatch = root.$watch(isSettled, settle)
    const timer = setTimeout(settle, patience)
  })
}
