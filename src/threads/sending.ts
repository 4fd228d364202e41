import { watch } from 'vue'
import { useRoute } from 'vue-router'
import { tellUnsent } from '@/core/once'
import type { ThreadMessage } from '@/core/records/messages'
import { editedBody } from '@/core/records/messages'
import { useRoot } from '@/core/root'
import { processHtmlTags, processText } from '@/core/text'
import type { ThreadSendOptions } from './thread'
import type { ThreadTools } from './tools/message-actions'

/** Gets the message as the server has stored it, if it says so, and the text as it was written. */
export type SentHandler = (message: ThreadMessage | undefined, text: string) => unknown

/** Sends what is written in a thread, with the message that it answers. */
export function useSending(
  { thread, ttStore }: ThreadTools,
  { goToRecent, hasDraft, sent }: { goToRecent(): void; hasDraft(): boolean; sent: SentHandler },
) {
  const root = useRoot()
  const { path } = useRoute()

  /** The writer may be elsewhere by now. */
  function tellFailure() {
    const name = thread.name ? `<b>${processHtmlTags(thread.name)}</b> ` : ''
    const text = `${name}Message failed to send, please try again`
    const told = tellUnsent(root, text, `${path}#force-scroll-to-bottom`)
    // The server may have it although its answer was lost: then the user must not write it again.
    watch(
      () => thread.messages.some(({ pending }) => pending),
      () => told.goAway(0),
      { once: true },
    )
  }

  /** Whether the server has taken it. Otherwise the user has been told, and the message stays to be sent again. */
  async function deliver(text: string, options: ThreadSendOptions): Promise<boolean> {
    const reply = await thread.send(text, options)
    if (!reply) return false
    if (reply.error) {
      tellFailure()
      return false
    }
    sent(reply.msgObj, text)
    return true
  }

  async function send(text: string, { meta, type }: Omit<ThreadSendOptions, 'resendMsgId'> = {}) {
    if (!text.trim()) return false
    const answered = ttStore.replyMsgObj
    ttStore.replyMsgObj = null
    goToRecent()
    const isSent = await deliver(text, {
      meta: answered ? { ...meta, reply: answered.msg_id } : meta,
      type,
    })
    // What has been begun since is no answer.
    if (!isSent && !hasDraft()) ttStore.replyMsgObj ??= answered
    return isSent
  }

  /** The message goes with the reply that it has; the reply bar may hold that one since the failure. */
  async function resend(text: string, { resendMsgId }: { resendMsgId: number }) {
    const answered = thread.known(resendMsgId)?.body.meta?.reply
    const isSent = await deliver(text, { resendMsgId })
    if (isSent && answered && ttStore.replyMsgObj?.msg_id === answered) ttStore.replyMsgObj = null
    return isSent
  }

  /** A note with which something is done, like closing a case. At the next try the one that failed goes out again. */
  async function sendNote(text: string, options: { type: string }) {
    const failed = thread.messages.find(({ pending, body }) => pending && body.type === options.type)
    if (failed?.body.message === processText(text)) return resend(text, { resendMsgId: failed.msg_id })
    const { error, msgObj: sent } = failed ? await thread.discard(failed.msg_id) : {}
    if (error) return root.succeeded({ error })
    if (!sent) return send(text, options)
    // Only its answer was lost.
    return root.succeeded(await thread.edit(sent.msg_id, editedBody(sent.body, { message: text })))
  }

  return { send, resend, sendNote }
}
