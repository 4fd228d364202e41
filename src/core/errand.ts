import { stayAt } from './per-root'
import type { MainRoot } from './root'
import { nextSendKey } from './send-key'
import { latestTime } from './send-once'
import { UnsentMessages } from './store/unsent'

interface Errand<What extends object> {
  /** Names what is kept in the browser. */
  kind: string
  /**
   * Asks the server what has become of it. Gives what the user must hear, as markup, and an empty text when all is
   * well; nothing while the server does not answer. `since` is the time of the errand by the server's clock.
   */
  findOut(root: MainRoot, what: What, since: number): Promise<string | undefined>
}

const uid = 'here'

/** Where no lock tells that a page is still at it, an upload may take so long (ms). */
const longest = 15 * 60_000

/**
 * Somebody sends a case and puts the phone away, and the page ends before the line is back: nothing else would tell
 * them that nobody has got it. What a page has not ended when it ends itself, another one looks after.
 */
export function errand<What extends object>({ kind, findOut }: Errand<What>) {
  const kept = new UnsentMessages<What>(kind)
  type Left = ReturnType<typeof kept.all>[0]
  const lockOf = (key: number) => `errand ${kind} ${key}`

  async function during<R>(root: MainRoot, what: What, send: () => Promise<R>): Promise<R> {
    const isHere = stayAt(root)
    const key = nextSendKey()
    kept.keep(uid, key, what, latestTime(root))
    const sending = send()
    // A lock ends with its page, however that ends.
    navigator.locks?.request(lockOf(key), () => sending).catch(() => {})
    const reply = await sending
    // Whoever had to go meanwhile hears of it when they come back.
    if (isHere()) kept.forget(uid, key)
    return reply
  }

  /** Whether the server has told. */
  async function tellOf(root: MainRoot, { key, message, after = 0 }: Left): Promise<boolean> {
    const isHere = stayAt(root)
    const text = await findOut(root, message, after)
    if (text === undefined) return false
    // Another tab may have told of it.
    if (!isHere() || !kept.all().some((one) => one.key === key)) return true
    kept.forget(uid, key)
    if (text) root.$toaster.error(text, { duration: null, keepAlive: true })
    return true
  }

  async function tellIfLeft(root: MainRoot, left: Left): Promise<boolean> {
    if (!navigator.locks) return Date.now() - left.key < longest || tellOf(root, left)
    return navigator.locks.request(
      lockOf(left.key),
      { ifAvailable: true },
      (lock) => !lock || tellOf(root, left),
    )
  }

  return {
    during,
    /** Tells what became of those whose page has ended. Gives whether the server has answered. */
    async tellOfLeft(root: MainRoot): Promise<boolean> {
      const answers = await Promise.all(kept.all().map((left) => tellIfLeft(root, left)))
      return !answers.includes(false)
    },
  }
}
