import { holdMark, isMarked } from '@/core/tab-marks'

/** The threads that somebody is looking at, in any tab of this browser. */
const markOf = (uid: string) => `shown thread ${uid}`

const shownHere = new Set<string>()

/** To be called when a thread comes into view and the page has the focus. Gives what to call when that is over. */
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
