import type { Envelope } from '@/core/protocol'
import { isLostReply } from '@/core/socket/messages'
import type { Stay } from './stay'

/**
 * Gives the reply to a command. If the reply was lost, reloads the record to check whether the command
 * succeeded.
 */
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
