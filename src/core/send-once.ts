import { perUser } from './per-root'
import { persist } from './persist'
import type { Envelope } from './protocol/envelope'
import { sameContent } from './records/upsertable'
import type { Root } from './root'
import { isLostReply, lostReply } from './socket/messages'

/** The clocks of server and device may differ by this much (ms). */
const drift = 10 * 60_000

/**
 * Whatever is made from now on is newer than this: the latest of which the server has told, by its own clock. That of
 * the device may be wrong, and has to do only where nothing has been told.
 */
export const latestTime = ({ chatThreadGroupsStore }: Root): number =>
  Math.max(0, ...chatThreadGroupsStore.map((group) => group.last_message_timestamp)) || Date.now() - drift

export interface OneTimeSend<F, R extends Envelope, Mark, Made> {
  /** Tells what is there before a try, by uids or by the server's clock: none of it was made by the try. */
  mark(): Mark | Promise<Mark>
  send(form: F): Promise<R>
  /** Asks the server what the try has made of these words, if anything. */
  search(mark: Mark, form: F): Promise<{ made?: Made; error?: string }>
  /**
   * The answer that was lost. Where the form has been changed since, or the page was loaded anew, the record can be
   * corrected, or the user asked. With nothing given, the form is sent as another one. After a refusal the next
   * press finds the record again, unless `forget` is called.
   */
  found(made: Made, form: F, isCertain: boolean, forget: () => void): R | undefined | Promise<R | undefined>
  /** The name under which the try outlives the page; its mark has to be small. */
  keptAs?: string
}

interface Try {
  mark: unknown
  form: unknown
}

/** The tries without an answer, until the user signs out. */
const tries = perUser(() => new Map<string, Try>())

/**
 * For what makes something: after an answer that was lost, the next try first asks the server what is there, and
 * nothing is made twice. `name` tells what is made, and for whom: "team", "patient-media:<uid>".
 */
export function sendOnce<F, R extends Envelope, Mark, Made>(
  root: Root,
  name: string,
  { mark, send, search, found, keptAs }: OneTimeSend<F, R, Mark, Made>,
) {
  const store = persist.user.obfuscation

  return async (fields: F): Promise<R> => {
    // What is written while this one asks is not what was sent.
    const form = JSON.parse(JSON.stringify(fields)) as F
    const mine = tries(root)
    const isSameUser = () => tries(root) === mine
    /** Nothing goes out for whoever signs in while this one still asks. */
    const broken = lostReply() as unknown as R

    function keep(attempt?: Try) {
      if (attempt) mine.set(name, attempt)
      else mine.delete(name)
      if (keptAs) store.setItem(keptAs, attempt ?? null)
    }

    const ofPage = mine.get(name)
    const lost = ofPage ?? (keptAs ? store.getItem<Try | null>(keptAs, null) : null)
    if (lost) {
      const { made, error } = await search(lost.mark as Mark, lost.form as F)
      if (!isSameUser()) return broken
      if (error) return { error } as R
      const isCertain = !!ofPage && sameContent(lost.form, form)
      const reply = made && (await found(made, form, isCertain, keep))
      if (!isSameUser()) return broken
      if (reply) {
        if (!reply.error) keep()
        return reply
      }
    }
    const marked = await mark()
    if (!isSameUser()) return broken
    // Also when the page is left before the answer comes.
    keep({ mark: marked, form })
    const reply = await send(form)
    if (!isLostReply(reply)) keep()
    return reply
  }
}
