import type { Envelope } from '../protocol'

/** For commands whose callers only go on with a success: gives the answer, or fails with its error. */
export function orFail<R extends Envelope>(reply: R): R {
  if (reply.error) throw new Error(reply.error)
  return reply
}
