import { getCurrentInstance, onBeforeUnmount, watch } from 'vue'
import { useRoot } from '@/core/root'
import type { Thread } from './thread'

/** Messages that come in a burst are marked together. */
const pause = 100

/** Keeps a thread marked as read for as long as the user looks at it. */
export function useReadMark(thread: Thread, isInView: () => boolean): void {
  const root = useRoot()
  const self = getCurrentInstance()!.proxy!
  let timer: ReturnType<typeof setTimeout> | undefined

  function markRead() {
    timer = undefined
    const { last_message_timestamp, _myLastRead } = thread.record ?? {}
    const isUnread = (last_message_timestamp ?? 0) > (_myLastRead ?? 0)
    if (root.browserFocus && isInView() && isUnread) thread.markRead()
  }
  const requestMarkRead = () => void (timer ??= setTimeout(markRead, pause))

  watch([() => thread.record?.last_message_timestamp, isInView], requestMarkRead, { immediate: true })
  root.when(self, 'browser-focus', (hasFocus) => hasFocus && requestMarkRead())
  // A mark is sent without waiting for an answer, so it may have been lost.
  root.when(self, 'connected', requestMarkRead)
  onBeforeUnmount(() => clearTimeout(timer))
}
