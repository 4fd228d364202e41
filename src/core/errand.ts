import { stayAt } from './per-root'
import { insist } from './persevere'
import type { MainRoot } from './root'
import { nextSendKey } from './send-key'
import { latestTime } from './send-once'
import { patience } from './socket/messages'
import { UnsentMessages } from './store/unsent'
import { wait } from './wait'

interface Errand<What extends object> {
  /** Names what is kept in the browser. */
  kind: string
  /** For so long another tab may still be at it (ms); otherwise as long as a request waits and the server takes. */
  time?: number
  /**
   * Asks the server what has become of it. Gives what the user must hear, as markup, and an empty text when all is
   * well; nothing while the server does not answer. `since` is the time of the errand by the server's clock.
   */
  findOut(root: MainRoot, what: What, since: number): Promise<string | undefined>
}

const uid = 'here'

/**
 * Somebody sends a case and puts the phone away, and the page ends before the line is back: nothing else would tell
 * them that nobody has got it. What a page has not ended when it ends itself, the next one looks after.
 */
export function errand<What extends object>({ kind, time = patience + 10_000, findOut }: Errand<What>) {
  const kept = new UnsentMessages<What>(kind)

  async function during<R>(root: MainRoot, what: What, send: () => Promise<R>): Promise<R> {
    const isHere = stayAt(root)
    const key = nextSendKey()
    kept.keep(uid, key, what, latestTime(root))
    const reply = await send()
    // Whoever had to go meanwhile hears of it when they come back.
    if (isHere()) kept.forget(uid, key)
    return reply
  }

  async function tellOf(root: MainRoot, { key, message, after = 0 }: ReturnType<typeof kept.all>[0]) {
    const isHere = stayAt(root)
    const isLeft = () => isHere() && kept.all().some((one) => one.key === key)
    await wait(key + time - Date.now())
    if (!isLeft()) return
    await insist(async () => {
      const text = await findOut(root, message, after)
      if (text === undefined || !isLeft()) return text !== undefined
      kept.forget(uid, key)
      if (text) root.$toaster.error(text, { duration: null, keepAlive: true })
      return true
    }, isLeft)
  }

  return {
    during,
    tellOfLeft(root: MainRoot) {
      for (const left of kept.all()) void tellOf(root, left)
    },
  }
}
