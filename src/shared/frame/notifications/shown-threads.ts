import { holdMark, isMarked } from '@/core/tab-marks'

/** The threads that are in view in any tab of this browser. */
const markOf = (uid: string) => `shown thread ${uid}`

const shownHere = new Set<string>()

/** Marks a thread as in view, while the page has the focus. Gives a function that ends this. */
export function showThread(uid: string): () => void {
  shownHere.add(uid)
  let end = () => {}
  holdMark(markOf(uid), new Promise<void>((resolve) => (end = resolve)))
  return () => {
    shownHere.delete(uid)
    end()
  }
}

export const isThreadShown = async (uid: string): Promise<boolean> =>
  shownHere.has(uid) || !!(await isMarked(markOf(uid)))
