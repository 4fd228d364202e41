/** The threads that somebody is looking at, in any tab of this browser. A lock ends with its tab, however that ends. */
const lockName = (uid: string) => `shown thread ${uid}`

const shownHere = new Set<string>()

/** To be called when a thread comes into view and the page has the focus. Gives what to call when that is over. */
export function showThread(uid: string): () => void {
  shownHere.add(uid)
  let end = () => {}
  const isOver = new Promise<void>((resolve) => (end = resolve))
  void navigator.locks?.request(lockName(uid), { mode: 'shared' }, () => isOver)
  return () => {
    shownHere.delete(uid)
    end()
  }
}

export async function isThreadShown(uid: string): Promise<boolean> {
  if (shownHere.has(uid)) return true
  const locks = await navigator.locks?.query()
  return !!locks?.held?.some(({ name }) => name === lockName(uid))
}
