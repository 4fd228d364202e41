import type { LoadState } from '@/core/records/people'
import type { MainRoot } from '@/core/root'

/** The longest time that a page waits for its record (ms). If it arrives later, the page is checked again. */
const patience = 450

/** Resolves when the record has arrived or is known to be missing, at the latest after `patience`. */
export function arrival(root: MainRoot, record: () => { _loadState: LoadState } | null): Promise<void> {
  const isSettled = () => record()?._loadState !== 'LOAD'
  // Does not wait before the session is restored, because that happens only after the first page.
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
