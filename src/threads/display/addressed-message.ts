/*
 * Takes a message id from the route's hash and highlights that message. One that is already
 * visible is highlighted at once; otherwise its id waits in `msgIdFromHash` while the thread
 * loads. One watcher ends the wait when the message has become visible, the other when the thread
 * is synced without it, which warns the user and drops the hash.
 */
import type { ComputedRef } from 'vue'
import { inject, nextTick, onBeforeUnmount, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useRoot } from '@/core/root'
import type { Thread } from '../thread'
import { threadToolsKey } from '../tools/message-actions'
import type { KeyedLine } from './display-lines'
import type { VisibleMessage } from './visible-messages'

/** Scrolls to the message that the hash of the address names. Gives its id until it has loaded. */
export function useAddressedMessage(
  thread: Thread,
  visibleMsgs: ComputedRef<VisibleMessage[]>,
  messagesDisplay: ComputedRef<KeyedLine[]>,
) {
  const { ttHighlightMsgItem } = inject(threadToolsKey)!
  const root = useRoot()
  const router = useRouter()
  const route = useRoute()
  const { path } = route

  const msgIdFromHash = ref<number>()
  let highlighting: ReturnType<typeof setTimeout> | undefined
  const isVisible = (msg_id: number) => visibleMsgs.value.some((message) => message.msg_id === msg_id)

  function readHash() {
    // `path` is the one at setup, so a move to another page is ignored here.
    if (route.path !== path) return
    // The user may have gone on before the previous message was highlighted.
    clearTimeout(highlighting)
    msgIdFromHash.value = undefined
    // Gives NaN for an empty hash, which ends the search just as 0 does.
    const msg_id = Number.parseInt(route.hash.slice(1))
    if (!msg_id) return
    if (isVisible(msg_id)) return ttHighlightMsgItem(msg_id)
    msgIdFromHash.value = msg_id
    thread.load(msg_id)
  }

  watch(
    () => thread.isSynced && msgIdFromHash.value,
    (awaited) => {
      if (!awaited || thread.messages.some(({ msg_id }) => msg_id === awaited)) return
      msgIdFromHash.value = undefined
      root.$toaster.warn('This message is not available', { keepAlive: true })
      thread.load()
      // Changes the route, so `readHash` runs again, finds no id and stops.
      void router.replace({ path })
    },
  )

  readHash()
  watch(router.currentRoute, readHash)
  watch(messagesDisplay, async () => {
    const msg_id = msgIdFromHash.value
    if (!msg_id || !isVisible(msg_id)) return
    msgIdFromHash.value = undefined
    // Lets Vue render the new lines before the delay starts.
    await nextTick()
    highlighting = setTimeout(() => ttHighlightMsgItem(msg_id), 1000)
  })
  onBeforeUnmount(() => clearTimeout(highlighting))

  return msgIdFromHash
}
