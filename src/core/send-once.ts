import { perUser } from './per-root'
import { persist } from './persist'
import type { Envelope } from './protocol/envelope'
import { sameContent } from './records/upsertable'
import type { Root } from './root'
import { isLostReply, lostReply } from './socket/messages'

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

interface Try<F = unknown, Mark = unknown> {
  /** Not there before the form goes out. */
  mark?: Mark
  form: F
  /** By the device's clock. */
  at: number
  isOfPage?: boolean
}

/** A try without an answer that outlived its page, by `keptAs`. */
export const keptTry = <F, Mark>(keptAs: string) =>
  persist.user.obfuscation.getItem<Try<F, Mark> | null>(keptAs, null)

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

  return async (form: F): Promise<R> => {
    const mine = tries(root)
    const isSameUser = () => tries(root) === mine
    /** Nothing goes out for whoever signs in while this one still asks. */
    const broken = lostReply() as unknown as R

    function keep(attempt?: Try) {
      if (attempt) mine.set(name, { ...attempt, isOfPage: true })
      else mine.delete(name)
      if (keptAs) store.setItem(keptAs, attempt ?? null)
    }

    const lost = mine.get(name) ?? (keptAs ? keptTry(keptAs) : null)
    if (lost && 'mark' in lost) {
      const { made, error } = await search(lost.mark as Mark, lost.form as F)
      if (!isSameUser()) return broken
      if (error) return { error } as R
      const isCertain = !!lost.isOfPage && sameContent(lost.form, form)
      const reply = made && (await found(made, form, isCertain, keep))
      if (!isSameUser()) return broken
      if (reply) {
        if (!reply.error) keep()
        return reply
      }
    }
    // Also when the page is left before the answer comes.
    const attempt = { form: JSON.parse(JSON.stringify(form)) as F, at: Date.now() }
    keep(attempt)
    const marked = await mark()
    if (!isSameUser()) return broken
    keep({ ...attempt, mark: marked })
    const reply = await send(form)
    if (!isLostReply(reply)) keep()
    return reply
  }
}
