import { computed, inject, onMounted, ref, watch } from 'vue'
import { useRoute } from 'vue-router'
import { useRoot } from '@/core/root'
import type { ToolSwitches } from '../lines/display-line'
import type { Thread } from '../thread'
import { threadToolsKey } from '../tools/message-actions'
import { createLineBuilder } from './display-lines'
import { useFrameRef } from './frame-ref'
import { usePerformanceTracks } from './performance-tracks'
import type { VisibleMessage } from './visible-messages'
import { createMessageView } from './visible-messages'

/** The lines are shown at the latest this long after the screen (ms). */
const patience = 200
/** How many messages fill the view. */
const fullView = 20
/** How many new messages a frame shows at most, if hundreds arrive at once. */
const newMsgsAFrame = 80

/** Gives the messages of a thread that the user may see, and the lines that show them. */
export function useThreadLines(
  thread: Thread,
  switches: () => { isSolo?: boolean; hideReadBy?: boolean; ttDisabled?: ToolSwitches },
) {
  const root = useRoot()
  const route = useRoute()
  const { ttStore } = inject(threadToolsKey)!

  const viewer = computed(() => {
    const { user_uid, is_guest, is_patient } = root.userObj
    const { ttDisabled = {} } = switches()
    return { user_uid, is_guest, is_patient, managesTeam: thread.managedTeam, ttDisabled }
  })
  const readers = computed(() =>
    switches().hideReadBy ? [] : thread.readers.filter(({ user_uid }) => user_uid !== viewer.value.user_uid),
  )
  const facts = computed(() => ({
    isSolo: switches().isSolo,
    openingMsgId: thread.openingMsgId,
    casesAsLogs: thread.casesAsLogs,
  }))

  /** False until the screen around the messages has rendered. */
  const renderMessageDisplay = ref(false)
  const viewOf = createMessageView()
  const buildLines = createLineBuilder()
  /** Only `drawn` reads this, so that a burst of messages is processed once a frame. */
  const currentMsgs = computed(() =>
    renderMessageDisplay.value ? viewOf(thread.messages, viewer.value) : [],
  )
  let newestShown = 0

  function nextMessages(readAgain: () => void): VisibleMessage[] {
    const all = currentMsgs.value
    const known = newestShown ? all.findLastIndex(({ key }) => key === newestShown) : -1
    const isFlood = known >= 0 && all.length - 1 - known > newMsgsAFrame
    const messages = isFlood ? all.slice(0, known + 1 + newMsgsAFrame) : all
    newestShown = messages.at(-1)?.key ?? 0
    if (isFlood) readAgain()
    return messages
  }

  const [drawn, drawNow] = useFrameRef((readAgain) => {
    const messages = nextMessages(readAgain)
    return { messages, lines: buildLines(messages, readers.value, facts.value) }
  })
  const visibleMsgs = computed(() => drawn.value.messages)
  const messagesDisplay = computed(() => drawn.value.lines)

  watch(visibleMsgs, (messages) => (ttStore.msgPool = messages), { immediate: true })
  watch(messagesDisplay, () => ttStore.drawings++, { flush: 'post' })

  const tracks = usePerformanceTracks()
  let readyAt: number | undefined
  function show() {
    if (ttStore.initLoaded) return
    ttStore.initLoaded = true
    tracks?.created(readyAt ? performance.now() - readyAt : 0)
  }
  /** A thread that was never open may have pushed messages only, and the hash may name an older message. */
  const isReady = () =>
    !!visibleMsgs.value.length && (thread.isSynced || (visibleMsgs.value.length >= fullView && !route.hash))

  onMounted(() => {
    // The lines render after the screen around them, and are shown together.
    requestAnimationFrame(() =>
      setTimeout(() => {
        renderMessageDisplay.value = true
        drawNow()
      }),
    )
    setTimeout(show, patience)
    const onReady = () => {
      readyAt ??= performance.now()
      // On phones the screen is still sliding in; the lines are shown after `patience`.
      if (!root.isMobile) show()
    }
    watch(isReady, (is) => is && onReady(), { flush: 'post' })
  })

  return { visibleMsgs, messagesDisplay, isFrameDrawn: renderMessageDisplay }
}
