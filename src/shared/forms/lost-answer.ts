import type { Envelope } from '@/core/protocol'
import { isLostReply } from '@/core/socket/messages'
import type { Stay } from './stay'

/** After a lost answer the record, once it is up to date, tells whether the command was done all the same. */
export async function answerOrRecord(
  step: Stay['step'],
  answer: Promise<Envelope>,
  refresh: () => Promise<unknown>,
  isDone: () => boolean,
): Promise<Envelope> {
  const reply = await step(answer)
  if (!isLostReply(reply)) return reply
  await step(refresh())
  return isDone() ? {} : reply
}
