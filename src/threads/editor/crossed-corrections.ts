import { computed, inject, shallowRef, watch } from 'vue'
import type { MessageBody } from '@/core/records/messages'
import { useRoot } from '@/core/root'
import { giveBack } from '@/shared/frame/give-back'
import { threadToolsKey } from '../tools/message-actions'

type Text = MessageBody['message']

interface Correction {
  msg_id: number
  /** As the server keeps it. */
  text: Text
  /** What it had said by then, as far as its writer knew. */
  known: Text[]
}

/**
 * Corrections of one message from two devices may cross each other, and the later one takes the place of what nobody
 * has read. To be called with each that was saved.
 */
export function useCrossedCorrections() {
  const root = useRoot()
  const { thread } = inject(threadToolsKey)!
  const saved = shallowRef<Correction>()

  const replaced = computed(() => {
    const { msg_id, text, known = [] } = saved.value ?? {}
    const message = msg_id && thread.known(msg_id)
    if (!message) return undefined
    const versions = [...message.history.map(({ body }) => body), message.body]
    const at = versions.findLastIndex((body) => body.message === text)
    // Whoever takes a file from the message makes a version with the same text.
    const before = versions.slice(0, at + 1).findLast((body) => body.message !== text)
    return before && !known.includes(before.message) ? before : undefined
  })
  watch(replaced, (body) => {
    if (!body) return
    saved.value = undefined
    giveBack(root, 'Your correction has replaced a newer text', body.message)
  })

  return (correction: Correction) => (saved.value = correction)
}
