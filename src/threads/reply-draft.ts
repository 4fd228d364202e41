import { onBeforeUnmount, onMounted, ref, watch } from 'vue'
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
  /** The message that has not been found yet. */
  const wanted = ref<number | null>(null)

  watch(
    () => ttStore.replyMsgObj?.msg_id,
    (msg_id) => store.setItem(key, msg_id),
  )
  watch(
    () => wanted.value && thread.known(wanted.value),
    (message) => {
      if (!message) return
      ttStore.replyMsgObj ??= { msg_id: message.msg_id, message }
      wanted.value = null
    },
  )
  onMounted(() => {
    if (hasDraft()) wanted.value = store.getItem<number>(key)
    else store.removeItem(key)
    store.on(key, follow)
  })
  onBeforeUnmount(() => store.off(key, follow))

  /** What is sent from another tab leaves this one altogether. */
  function follow({ newValue }: PersistChange) {
    if (newValue === null && !hasDraft()) ttStore.replyMsgObj = null
  }
}
