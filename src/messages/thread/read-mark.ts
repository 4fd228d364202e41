import { getCurrentInstance, onBeforeUnmount, watch } from 'vue'
import type { ChatGroup } from '@/core/records/messages'
import type { Root } from '@/core/root'

/** Messages that come in a burst are marked together. */
const pause = 100

/** Keeps the conversation marked as read for as long as the user looks at it. */
export function useReadMark(root: Root, group: () => ChatGroup): void {
  const self = getCurrentInstance()!.proxy!
  let timer: ReturnType<typeof setTimeout> | undefined

  function markRead() {
    timer = undefined
    const { group_uid, last_message_timestamp, _myLastRead } = group()
    if (root.browserFocus && last_message_timestamp > _myLastRead) root.markGroupRead(group_uid)
  }
  const requestMarkRead = () => void (timer ??= setTimeout(markRead, pause))

  watch(() => group().last_message_timestamp, requestMarkRead, { immediate: true })
  root.when(self, 'browser-focus', (hasFocus) => hasFocus && requestMarkRead())
  // A mark is sent without waiting for an answer, so it may have been lost.
  root.when(self, 'connected', requestMarkRead)
  onBeforeUnmount(() => clearTimeout(timer))
}
