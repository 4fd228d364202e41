import { computed, ref, shallowRef } from 'vue'
import type { SearchQuery, SearchResult } from '@/core/protocol/lookups'
import type { Root } from '@/core/root'
import { useLatestRequest } from '@/shared/forms/latest-request'

/** The parameters of a search, which are the same for all its pages. */
export type Criteria = Required<Omit<SearchQuery, 'page' | 'pageSize' | 'itemTypes'>>

export const rowsPerPage = 10
/** Each answer contains two pages, so that the next one is already loaded. */
const resultsPerRequest = 2 * rowsPerPage

/** Gives the results of the latest search, and loads more when the user turns the page. */
export function useSearchResults(root: Pick<Root, 'search' | 'succeeded'>) {
  const { run, cancel } = useLatestRequest()
  /** The answers in order; undefined while there is no search. */
  const answers = shallowRef<SearchResult[][]>()
  /** The criteria of the shown answers. */
  const criteria = shallowRef<Criteria>()
  /** Whether a new search is running. Until its answer arrives, the old rows stay. */
  const isSearching = ref(false)
  const hasFailed = ref(false)
  const page = ref(0)

  const results = computed(() => {
    // New messages shift the results, so the next answer may repeat some.
    const bySid = new Map(answers.value?.flat().map((result) => [result.sid, result]))
    return [...bySid.values()]
  })
  const rows = computed(() => results.value.slice(page.value * rowsPerPage, (page.value + 1) * rowsPerPage))

  function ask(wanted: Criteria, number: number) {
    hasFailed.value = false
    const query = { ...wanted, page: number, pageSize: resultsPerRequest }
    return run(() => root.search(query), 0, JSON.stringify(query))
  }

  async function search(wanted: Criteria) {
    isSearching.value = true
    const reply = await ask(wanted, 1)
    if (!reply) return
    isSearching.value = false
    criteria.value = wanted
    page.value = 0
    hasFailed.value = !root.succeeded(reply)
    answers.value = hasFailed.value ? [] : [reply.data ?? []]
  }

  async function loadMore() {
    const known = answers.value ?? []
    if (!criteria.value || known.at(-1)?.length === 0) return
    const reply = await ask(criteria.value, known.length + 1)
    if (!reply) return
    if (root.succeeded(reply)) answers.value = [...known, reply.data ?? []]
    else hasFailed.value = true
  }

  /** Turns to a page, counted from 0, and tells whether that was possible. */
  function turnTo(wanted: number): boolean {
    if (isSearching.value || wanted < 0 || wanted * rowsPerPage >= results.value.length) return false
    page.value = wanted
    if (wanted >= answers.value!.length) void loadMore()
    return true
  }

  /** Ignores the answer to a running search. */
  function dropSearch() {
    if (isSearching.value) cancel()
    isSearching.value = false
  }

  function clear() {
    cancel()
    isSearching.value = hasFailed.value = false
    answers.value = criteria.value = undefined
  }

  return {
    answers,
    criteria,
    results,
    rows,
    page,
    isSearching,
    hasFailed,
    search,
    loadMore,
    turnTo,
    dropSearch,
    clear,
  }
}
