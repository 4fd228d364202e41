import type { ComputedRef } from 'vue'
import { computed, inject, ref, shallowRef, toRaw, watch } from 'vue'
import type { ThreadMessage } from '@/core/records/messages'
import { useRoot } from '@/core/root'
import type { Thread } from '../thread'
import { threadToolsKey } from '../tools/message-actions'
import type { VisibleMessage } from './visible-messages'

const isStored = ({ pending }: ThreadMessage) => !pending

/** Tells which messages of a thread are not loaded yet, and loads them. */
export function useLoadMore(thread: Thread, visibleMsgs: ComputedRef<VisibleMessage[]>) {
  const root = useRoot()
  const { ttRequestScrollTo } = inject(threadToolsKey)!

  const isLoadingMore = ref<'before' | 'after' | false>(false)
  /** True until the older messages that were asked for are in place. */
  const growsUp = ref(false)
  /** When last asked, the server had no message after this one. */
  const endMsgId = ref<number>()

  const loadMoreState = computed(() => {
    // Guests do not see every message that is loaded.
    const { length } = visibleMsgs.value
    const loaded = toRaw(thread.messages)
    const [first, last] = [loaded.find(isStored)?.msg_id, loaded.findLast(isStored)?.msg_id]
    const { first_msg_id, last_msg_id, _myRemoved } = thread.record ?? {}
    if (!first || !last) return { before: false, after: false, start: false, all: thread.isSynced === false }
    return {
      before: !!first_msg_id && first > first_msg_id,
      // The server may leave out the newest messages for this user, who then knows only their id.
      after:
        !thread.isComplete && !!last_msg_id && last < last_msg_id && !_myRemoved && last !== endMsgId.value,
      start: length > (thread.hidesLogs ? 1 : 50) && first === first_msg_id,
      all: false,
    }
  })
  /**
   * Follows after a delay, because messages and the news of them arrive one after the other. An empty thread
   * has time for a second request.
   */
  const shownState = shallowRef({ ...loadMoreState.value, all: false })
  let showingState: ReturnType<typeof setTimeout> | undefined
  const toggleShowMore = () => (shownState.value = loadMoreState.value)
  watch(
    loadMoreState,
    ({ all }) => {
      clearTimeout(showingState)
      showingState = setTimeout(toggleShowMore, all ? 7000 : 1000)
    },
    { immediate: true },
  )

  async function showMore(direction: 'before' | 'after') {
    if (isLoadingMore.value) return
    isLoadingMore.value = direction
    growsUp.value = direction === 'before'
    ttRequestScrollTo(direction === 'after' ? 'beside-end' : null, { lock: true, behavior: 'instant' })
    const last = () => thread.messages.findLast(isStored)?.msg_id
    const lastBefore = last()
    try {
      const isAnswered = await thread.more(direction)
      if (!isAnswered) root.$toaster.warn('Messages could not be loaded, please try again')
      else if (direction === 'after' && last() === lastBefore) endMsgId.value = lastBefore
    } finally {
      isLoadingMore.value = false
      // One step a frame: the view would jump if it were released while the browser begins to anchor it.
      const steps = [toggleShowMore, () => ttRequestScrollTo(null), () => (growsUp.value = false)]
      const next = () => {
        steps.shift()?.()
        if (steps.length) requestAnimationFrame(next)
      }
      requestAnimationFrame(next)
    }
  }

  /** Whether newer messages are missing. */
  const isBehind = computed(() => loadMoreState.value.after)

  return { isLoadingMore, growsUp, shownState, isBehind, showMore }
}
