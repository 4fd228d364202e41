import type { Ref, ShallowRef } from 'vue'
import { computed, getCurrentInstance, onBeforeUnmount, ref, shallowRef, watch } from 'vue'
import type { Page } from '@/core/paged-list'
import type { ChatGroupCursor } from '@/core/protocol/messages'
import type { ChatGroup } from '@/core/records/messages'
import type { MainRoot } from '@/core/root'
import { useLatestRequest } from '@/shared/composables/latest-request'
import type { ScrollBoxHandle } from '@/shared/composables/scroll-box'
import { filtersOf } from './conversation-filter'
import { archiveQuery } from './new-user'

/** How many more rows are drawn at a time. */
const step = 8
/** After the last letter of a search, before the server is asked. */
const typingPause = 500

interface Elements {
  scrollBox: Readonly<ShallowRef<ScrollBoxHandle | null>>
  /** Comes into view together with the last row. */
  end: Readonly<ShallowRef<HTMLElement | null>>
}

/** Draws as many of the conversations as the user has scrolled to, and loads them page by page. */
export function useConversationPages(
  root: MainRoot,
  groups: Readonly<Ref<ChatGroup[]>>,
  { scrollBox, end }: Elements,
) {
  const { isRunning: isLoading, run } = useLatestRequest()
  /** The last page that came for the filter. */
  const page = shallowRef<Page<ChatGroupCursor>>()
  /** The load that failed, and the place in the list where it began. */
  const failure = shallowRef<{ olderThan?: Partial<ChatGroupCursor> }>()
  const hasFailed = computed(() => !!failure.value)
  const limit = ref(step)
  const rows = computed(() => groups.value.slice(0, limit.value))

  async function load(olderThan?: Partial<ChatGroupCursor>, { delay = 0, forceFetch = false } = {}) {
    const filters = { ...filtersOf(root.messagesFilterObj), olderThan }
    const loaded = await run(() => root.getMyMessageGroups({ filters }, { forceFetch }), delay)
    if (!loaded) return
    failure.value = loaded.error ? { olderThan } : undefined
    if (!loaded.error) page.value = loaded
  }

  function loadNext() {
    if (page.value?.hasMore && !isLoading.value) void load(page.value.lastLoaded)
  }

  async function refresh() {
    await load(undefined, { forceFetch: true })
    if (!root.onboardingStatusMessages.isDone) void root.getMyMessageGroups(archiveQuery)
  }

  /** After a lost connection the rows further down may have changed too. */
  function isBehind(): boolean {
    const oldestRow = rows.value.at(-1)?._lastMessage.timestamp
    const oldestLoaded = page.value?.lastLoaded.last_message_timestamp
    return !!oldestRow && !!oldestLoaded && oldestRow < oldestLoaded
  }

  const observer = new IntersectionObserver((entries) => {
    if (!entries.at(-1)!.isIntersecting) return
    if (rows.value.length < groups.value.length) limit.value = rows.value.length + step
    else loadNext()
  })
  onBeforeUnmount(() => observer.disconnect())

  watch(
    [rows, page, end],
    () => {
      if (isBehind()) loadNext()
      observer.disconnect()
      // It reports at once when the end is still in view.
      if (end.value) observer.observe(end.value)
    },
    { flush: 'post' },
  )

  watch(
    () => [root.messagesFilterObj.selectFilter, root.messagesFilterObj.textFind],
    ([item], [before]) => {
      scrollBox.value?.scrollTo('top', { behavior: 'instant' })
      limit.value = step
      page.value = undefined
      failure.value = undefined
      void load(undefined, { delay: item === before ? typingPause : 0 })
    },
  )

  if (root.wsConnected) void refresh()
  root.when(getCurrentInstance()!.proxy!, 'connected', refresh)

  const retry = () => void (failure.value?.olderThan ? load(failure.value.olderThan) : refresh())
  /** The server has said that there is nothing. */
  const isEmpty = computed(() => !rows.value.length && page.value?.keys.length === 0)

  return { rows, isLoading, isEmpty, hasFailed, retry }
}
