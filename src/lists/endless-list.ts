import { computed, ref, shallowRef, toRaw, watch } from 'vue'
import type { Page } from '@/core/paged-list'
import type { Envelope } from '@/core/protocol/envelope'
import { isLostReply } from '@/core/socket/messages'
import { useRoot } from '@/core/root'
import { useLoad } from '@/core/use-load'
import { useWhen } from '@/core/use-when'
import { useLatestRequest } from '@/shared/forms/latest-request'

/** After the last letter of a search, before the server is asked. */
const typingPause = 500

/** A list as `ListRows` draws it. */
export interface EndlessList<T> {
  readonly rows: T[]
  /** What stands behind the last row. There may be rows while loading and after a failure, too. */
  readonly end: 'loading' | 'failed' | 'empty' | 'more' | 'done'
  /** What could not be loaded is missing, or out of date, between the rows and not only behind them. */
  readonly isStale: boolean
  /** What the list is narrowed to and sorted by: with another one, the screen goes back to the top. */
  readonly subject: string
  /** Loads until this many rows, from the first on, are as the server has them. */
  want(count: number): void
  /** Asks again for what failed, or else from the beginning. */
  reload(): void
}

/** Where a page begins: behind a record or at a number, whichever the request knows. */
export interface PageStart<Cursor> {
  olderThan?: Partial<Cursor>
  offset: number
}

export interface ListSource<T, Cursor extends object> {
  /**
   * The root's records that pass the filter, in their order. They are sorted in a computed value of its own:
   * a key press only filters (see `perRecord`).
   */
  records: () => T[]
  keyOf: (record: T) => string
  /** Asks for a page. With `isNumbered` it always forces: what a known page held may stand elsewhere by now. */
  load: (from: PageStart<Cursor>, options: { forceFetch: boolean }) => Promise<Page<Cursor>>
  /** Pages begin at an offset. Rows move up while others go, so each page begins with the last one's last row. */
  isNumbered?: boolean
  filter: () => { textFind?: string | null; selectFilter?: { slug?: string | null } | null }
  /** What the rows are sorted by. After a change they stay as they are until the server has answered. */
  order?: () => string
  /**
   * Shows no row before the pages have come as far, for records of which the root may know
   * single ones from further down: they would look like the whole list.
   */
  isGapless?: boolean
  /** Asks for records that the root takes for part of the list and the server does not: a change was missed. */
  refetch?: (keys: string[]) => unknown
}

/** What the pages have brought since the beginning was last asked for. */
interface Loaded<Cursor> {
  olderThan: Partial<Cursor>
  keys: Set<string>
  isWhole: boolean
  /** How many rows of the server's list lie behind. */
  offset: number
}

/** A list of the root's records that is loaded page by page, as far as the user scrolls. */
export function useEndlessList<T extends object, Cursor extends object>(
  source: ListSource<T, Cursor>,
): EndlessList<T> {
  const root = useRoot()
  const { run } = useLatestRequest()

  const loaded = shallowRef<Loaded<Cursor>>()
  /** What was loaded before the latest beginning; it counts until the new pages have come as far. */
  const earlier = shallowRef<Loaded<Cursor>>()
  const isLoading = ref(false)
  const isSorting = ref(false)
  const failed = ref<'start' | 'next'>()
  const wanted = ref(0)
  /** The keys of what the server has told since the connection was made. */
  const told = new Set<string>()

  const slug = computed(() => source.filter().selectFilter?.slug ?? '')
  const text = computed(() => source.filter().textFind ?? '')
  const order = computed(() => source.order?.() ?? '')

  const keyOf = (record: T) => source.keyOf(toRaw(record))

  /** Replaced only when a record comes, goes or moves, so that any other change redraws one row. */
  const records = computed<T[]>((before) => {
    const now = source.records()
    return before?.length === now.length && now.every((record, at) => record === before[at]) ? before : now
  })

  /** How many rows, from the first on, the pages have come to. */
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

  /** The page behind what is loaded. A numbered one that does not touch it leaves rows out: then it begins earlier. */
  async function pageBehind(before: Loaded<Cursor> | undefined, forceFetch: boolean) {
    const { olderThan, offset: end = 0, keys } = before ?? {}
    for (let overlap = source.isNumbered ? 1 : 0; ; overlap *= 2) {
      const offset = Math.max(0, end - overlap)
      const ask = () => source.load({ olderThan, offset }, { forceFetch })
      let page = await ask()
      // The list says nothing about a line that comes back by itself.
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
    // A later request has taken over.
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
    // A new filter has begun its own pages by then.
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

  // A known page is good enough to tell how far a gapless list may be shown: pushes keep its records fresh.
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
 * A list whose records the root loads all at once by itself, such as the user's organisations. With a `load` the
 * user may ask again for what the server has refused.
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
