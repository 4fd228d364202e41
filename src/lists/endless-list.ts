import { computed, ref, shallowRef, toRaw, watch } from 'vue'
import type { Page } from '@/core/paged-list'
import type { Envelope } from '@/core/protocol/envelope'
import { isLostReply } from '@/core/socket/messages'
import { useRoot } from '@/core/root'
import { useLoad } from '@/core/use-load'
import { useWhen } from '@/core/use-when'
import { useLatestRequest } from '@/shared/forms/latest-request'

/** How long to wait after the last key press before asking the server (ms). */
const typingPause = 500

/** The interface between a list and `ListRows`. */
export interface EndlessList<T> {
  readonly rows: T[]
  /** The state after the last row. While loading and after a failure there may be rows, too. */
  readonly end: 'loading' | 'failed' | 'empty' | 'more' | 'done'
  /**
   * Whether rows may be missing or outdated anywhere in the list, not only at its end, because loading
   * failed.
   */
  readonly isStale: boolean
  /** Identifies the filter and order. When it changes, the list scrolls to the top. */
  readonly subject: string
  /** Loads until at least this many rows are up to date. */
  want(count: number): void
  /** Repeats the failed request; without one, loads from the beginning. */
  reload(): void
}

/** Where a page begins: after a record or at an offset, depending on the request. */
export interface PageStart<Cursor> {
  olderThan?: Partial<Cursor>
  offset: number
}

export interface ListSource<T, Cursor extends object> {
  /**
   * Gives the root's records that match the filter, in order. Sort them in a computed value of their own, so
   * that a key press only filters (see `perRecord`).
   */
  records: () => T[]
  keyOf: (record: T) => string
  /**
   * Requests a page. With `isNumbered` it must always fetch, because the rows of a known page may have moved.
   */
  load: (from: PageStart<Cursor>, options: { forceFetch: boolean }) => Promise<Page<Cursor>>
  /**
   * Whether pages begin at an offset. Rows move up when others are removed, so each page repeats the last row
   * of the previous one.
   */
  isNumbered?: boolean
  filter: () => { textFind?: string | null; selectFilter?: { slug?: string | null } | null }
  /** Gives the sort order. When it changes, the rows stay until the server has answered. */
  order?: () => string
  /**
   * Hides records that the pages have not reached. Needed if the root may know single records from further
   * down, because the list would seem complete.
   */
  isGapless?: boolean
  /**
   * Fetches records that the root considers part of the list but the server does not, because the client
   * missed a change.
   */
  refetch?: (keys: string[]) => unknown
}

/** What the pages since the last start have loaded. */
interface Loaded<Cursor> {
  olderThan: Partial<Cursor>
  keys: Set<string>
  isWhole: boolean
  /** The number of rows of the server's list up to the end of the last page. */
  offset: number
}

/** Gives a list of the root's records that loads page by page as the user scrolls. */
export function useEndlessList<T extends object, Cursor extends object>(
  source: ListSource<T, Cursor>,
): EndlessList<T> {
  const root = useRoot()
  const { run } = useLatestRequest()

  const loaded = shallowRef<Loaded<Cursor>>()
  /** What was loaded before the last start. It counts until the new pages reach as far. */
  const earlier = shallowRef<Loaded<Cursor>>()
  const isLoading = ref(false)
  const isSorting = ref(false)
  const failed = ref<'start' | 'next'>()
  const wanted = ref(0)
  /** The keys of the records that the server has sent since the connection was opened. */
  const told = new Set<string>()

  const slug = computed(() => source.filter().selectFilter?.slug ?? '')
  const text = computed(() => source.filter().textFind ?? '')
  const order = computed(() => source.order?.() ?? '')

  const keyOf = (record: T) => source.keyOf(toRaw(record))

  /**
   * The array is replaced only if a record is added, removed or moved, so that other changes redraw a single
   * row.
   */
  const records = computed<T[]>((before) => {
    const now = source.records()
    return before?.length === now.length && now.every((record, at) => record === before[at]) ? before : now
  })

  /** Gives the number of rows that the pages have reached. */
  function reach(pages?: Loaded<Cursor>): number {
    if (!pages) return 0
    if (pages.isWhole) return records.value.length
    return records.value.findLastIndex((record) => pages.keys.has(keyOf(record))) + 1
  }

  const rows = computed<T[]>((before) => {
    if (isSorting.value && before) return before
    if (!source.isGapless) return records.value
    const count = Math.max(reach(loaded.value), reach(earlier.value))
    return count < records.value.length ? records.value.slice(0, count) : records.value
  })

  /**
   * Loads the next page. If a numbered one does not overlap with the loaded rows, some would be missing: then
   * it starts earlier.
   */
  async function pageBehind(before: Loaded<Cursor> | undefined, forceFetch: boolean) {
    const { olderThan, offset: end = 0, keys } = before ?? {}
    for (let overlap = source.isNumbered ? 1 : 0; ; overlap *= 2) {
      const offset = Math.max(0, end - overlap)
      const ask = () => source.load({ olderThan, offset }, { forceFetch })
      let page = await ask()
      // Repeats a request whose answer was lost with the connection, instead of showing an error.
      if (isLostReply(page)) page = await ask()
      const isTouching = !offset || !overlap || keys?.has(page.keys[0] ?? '')
      if (page.error || isTouching) return { ...page, offset: offset + page.keys.length }
    }
  }

  async function load(from: 'start' | 'next', { delay = 0, forceFetch = false } = {}) {
    isLoading.value = true
    failed.value = undefined
    const before = from === 'next' ? loaded.value : undefined
    const page = await run(() => pageBehind(before, forceFetch), delay).catch((failure: unknown) => {
      settle(from)
      throw failure
    })
    // A later request has replaced this one.
    if (!page) return
    settle(page.error ? from : undefined)
    if (page.error) return
    add(page, before)
  }

  function settle(failedAt?: 'start' | 'next') {
    isLoading.value = isSorting.value = false
    failed.value = failedAt
  }

  function add(
    { keys, hasMore, lastLoaded, offset }: Page<Cursor> & { offset: number },
    before?: Loaded<Cursor>,
  ) {
    if (!before) earlier.value ??= loaded.value
    const now = {
      keys: new Set([...(before?.keys ?? []), ...keys]),
      isWhole: !hasMore || !keys.length,
      olderThan: lastLoaded,
      offset,
    }
    loaded.value = now
    if (reach(now) >= Math.min(wanted.value, records.value.length)) earlier.value = undefined
    if (source.refetch) refetchUntold(source.refetch, keys, reach(now))
  }

  function refetchUntold(refetch: (keys: string[]) => unknown, keys: string[], count: number) {
    for (const key of keys) told.add(key)
    const untold = records.value
      .slice(0, count)
      .map(keyOf)
      .filter((key) => !told.has(key))
    for (const key of untold) told.add(key)
    if (untold.length) refetch(untold)
  }

  watch(
    [wanted, loaded, records],
    () => {
      const isIdle = !isLoading.value && !failed.value
      if (isIdle && loaded.value && !loaded.value.isWhole && reach(loaded.value) < wanted.value)
        void load('next')
    },
    // Runs after the watcher below, which starts again when the filter has changed.
    { flush: 'post' },
  )

  watch([slug, text], ([choice], [before]) => {
    void load('start', { delay: choice === before ? typingPause : 0 })
  })
  watch(order, () => {
    loaded.value = earlier.value = undefined
    isSorting.value = true
    void load('start', { forceFetch: true })
  })

  // Starts loading. A gapless list may use a cached page, because it only tells how far the rows reach and
  // pushes keep the records up to date.
  function begin() {
    told.clear()
    void load('start', { forceFetch: !source.isGapless })
  }
  if (root.wsConnected) begin()
  useWhen('connected', begin)

  const end = computed(() => {
    if (failed.value) return 'failed'
    if (isLoading.value) return 'loading'
    if (loaded.value?.isWhole) return rows.value.length ? 'done' : 'empty'
    return rows.value.length ? 'more' : 'loading'
  })

  return {
    get rows() {
      return rows.value
    },
    get end() {
      return end.value
    },
    get isStale() {
      return !!failed.value && (failed.value === 'start' || !!earlier.value)
    },
    get subject() {
      return [slug.value, text.value, order.value].join('\n')
    },
    want: (count) => void (wanted.value = count),
    reload: () => void load(failed.value ?? 'start', { forceFetch: true }),
  }
}

/**
 * Gives a list whose records the root loads all at once, such as the user's organisations. `load` lets the
 * user repeat a failed request.
 */
export function wholeList<T>(
  records: () => T[],
  isReady: () => boolean,
  text: () => string,
  load?: () => Promise<Envelope>,
): EndlessList<T> {
  const { hasFailed, load: reload } = useLoad(async () => isReady() || !(await load?.())?.error)
  const rows = computed(records)
  return {
    get rows() {
      return rows.value
    },
    get end() {
      if (rows.value.length) return 'done'
      if (isReady()) return 'empty'
      return hasFailed.value ? 'failed' : 'loading'
    },
    isStale: false,
    get subject() {
      return text()
    },
    want() {},
    reload: () => void reload(),
  }
}
