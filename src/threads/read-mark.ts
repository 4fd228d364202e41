import { onBeforeUnmount, watch } from 'vue'
import { useRoot } from '@/core/root'
import { useWhen } from '@/core/use-when'
import { showThread } from '@/shared/frame/notifications/shown-threads'
import type { Thread } from './thread'

/** Messages that arrive in a burst are marked together (ms). */
const pause = 100

export const isUnread = ({ record }: Thread): boolean =>
  (record?.last_message_timestamp ?? 0) > (record?._myLastRead ?? 0)

/** Marks a thread as read once its newest messages are in view in a focused window. */
export function useReadMark(thread: Thread, isEndInView: () => boolean): void {
  const root = useRoot()
  let timer: ReturnType<typeof setTimeout> | undefined

  function markRead() {
    timer = undefined
    if (root.browserFocus && isEndInView() && isUnread(thread)) thread.markRead()
  }
  const requestMarkRead = () => void (timer ??= setTimeout(markRead, pause))

  watch([() => thread.record?.last_message_timestamp, isEndInView], requestMarkRead, { immediate: true })
  useWhen('browser-focus', (hasFocus) => hasFocus && requestMarkRead())
  useWhen('connected', requestMarkRead)
  onBeforeUnmount(() => clearTimeout(timer))
}

/** Suppresses toasts and sounds for a thread while the user sees its new messages appear. */
export function useShownThread(thread: Thread, isFollowed: () => boolean): void {
  const root = useRoot()
  let end: (() => void) | undefined
  const hide = () => {
    end?.()
    end = undefined
  }
  watch(
    () => root.browserFocus && isFollowed(),
    (isShown) => {
      hide()
      if (isShown) end = showThread(thread.uid)
    },
    { immediate: true },
  )
  onBeforeUnmount(hide)
}
