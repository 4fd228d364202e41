import { onBeforeUnmount, onMounted, watch } from 'vue'
import type { PersistChange } from '@/core/persist'
import { persist } from '@/core/persist'
import type { ThreadTools } from './tools/message-actions'

/**
 * Stores which message a draft answers, because a "Yes" alone would seem to answer the newest one. `hasDraft`
 * tells whether the composer has a text.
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

  /**
   * When another tab has sent the reply, this one drops it too, unless the user has written something here.
   */
  function follow({ newValue }: PersistChange) {
    if (newValue !== null) return
    if (hasDraft()) keep()
    else ttStore.replyMsgObj = null
  }
}
