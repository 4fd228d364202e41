import type { Envelope } from '@/core/protocol/envelope'
import { isLostReply } from '@/core/socket/messages'

/** The codes of mailed links work once: after a lost answer, a refusal may mean that the first try has done its work. */
export function useMailedCode() {
  let isUnheard = false
  return async <R extends Envelope>(answer: Promise<R>): Promise<R> => {
    const reply = await answer
    if (isLostReply(reply)) isUnheard = true
    else if (isUnheard && reply.error && !reply.errors)
      return { ...reply, error: `${reply.error} The first try may have worked.` }
    return reply
  }
}
