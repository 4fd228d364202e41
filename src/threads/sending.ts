import { watch } from 'vue'
import { useRoute } from 'vue-router'
import { tellUnsent } from '@/core/once'
import type { ThreadMessage } from '@/core/records/messages'
import { editedBody } from '@/core/records/messages'
import { useRoot } from '@/core/root'
import { processHtmlTags, processText } from '@/core/text'
import type { ThreadSendOptions } from './thread'
import type { ThreadTools } from './tools/message-actions'

/** Gets the message as the server has stored it, if the reply has it, and the text that the user wrote. */
export type SentHandler = (message: ThreadMessage | undefined, text: string) => unknown

/** Sends messages in a thread, together with the message that they answer. */
export function useSending(
  { thread, ttStore }: ThreadTools,
  { goToRecent, hasDraft, sent }: { goToRecent(): void; hasDraft(): boolean; sent: SentHandler },
) {
  const root = useRoot()
  const { path } = useRoute()

  /** Names the thread, because the user may be on another screen by now. */
  function tellFailure() {
    const name = thread.name ? `<b>${processHtmlTags(thread.name)}</b> ` : ''
    const text = `${name}Message failed to send, please try again`
    const told = tellUnsent(root, text, `${path}#force-scroll-to-bottom`)
    // The server may have the message although its answer was lost. The user must not write it again then.
    watch(
      () => thread.messages.some(({ pending }) => pending),
      () => told.goAway(0),
      { once: true },
    )
  }

  /** Gives whether the server has accepted the message. Otherwise the user is told and can send it again. */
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
    // A text that the user has begun meanwhile is no reply.
    if (!isSent && !hasDraft()) ttStore.replyMsgObj ??= answered
    return isSent
  }

  /** Sends a failed message with its stored reply, which the reply bar may show, too, since the failure. */
  async function resend(text: string, { resendMsgId }: { resendMsgId: number }) {
    const answered = thread.known(resendMsgId)?.body.meta?.reply
    const isSent = await deliver(text, { resendMsgId })
    if (isSent && answered && ttStore.replyMsgObj?.msg_id === answered) ttStore.replyMsgObj = null
    return isSent
  }

  /**
   * Sends a note that belongs to an action, such as closing a case. The next try sends a failed note again.
   */
  async function sendNote(text: string, options: { type: string }) {
    const failed = thread.messages.find(({ pending, body }) => pending && body.type === options.type)
    if (failed?.body.message === processText(text)) return resend(text, { resendMsgId: failed.msg_id })
    const { error, msgObj: sent } = failed ? await thread.discard(failed.msg_id) : {}
    if (error) return root.succeeded({ error })
    if (!sent) return send(text, options)
    // The note had arrived, and only its answer was lost.
    return root.succeeded(await thread.edit(sent.msg_id, editedBody(sent.body, { message: text })))
  }

  return { send, resend, sendNote }
}
