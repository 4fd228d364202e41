import { onBeforeUnmount, onMounted, watch } from 'vue'
import type { PersistChange } from '@/core/persist'
import { persist } from '@/core/persist'
import type { ThreadTools } from './tools/message-actions'

/**
 * The message that a draft answers waits with it: alone, a "Yes" would seem to answer the newest one. `hasDraft` tells
 * whether the composer has found a text.
 */
export function useReplyDraft({ thread, ttStore }: ThreadTools, hasDraft: () => boolean): void {
  const store = persist.user
  const key = `reply:${thread.uid}`
  const keep = () => store.setItem(key, ttStore.replyMsgObj?.msg_id)

  const msg_id = store.getItem<number>(key)
  if (msg_id) ttStore.replyMsgObj = { msg_id }
  watch(() => ttStore.replyMsgObj?.msg_id, keep)

  onMounted(() => {
    if (!hasDraft()) ttStore.replyMsgObj = null
    store.on(key, follow)
  })
  onBeforeUnmount(() => store.off(key, follow))

  /** What is sent from another tab leaves this one altogether, unless something else is written here. */
  function follow({ newValue }: PersistChange) {
    if (newValue !== null) return
    if (hasDraft()) keep()
    else ttStore.replyMsgObj = null
  }
}
