import { computed, ref, shallowRef } from 'vue'
import type { SearchQuery, SearchResult } from '@/core/protocol/lookups'
import type { Root } from '@/core/root'
import { useLatestRequest } from '@/shared/forms/latest-request'

/** What a search asks for; its pages all ask for the same. */
export type Criteria = Required<Omit<SearchQuery, 'page' | 'pageSize' | 'itemTypes'>>

export const rowsPerPage = 10
/** Each answer brings the page that was turned to and the one after it. */
const resultsPerRequest = 2 * rowsPerPage

/** The results of the latest search, as far as they were looked at. */
export function useSearchResults(root: Pick<Root, 'search' | 'succeeded'>) {
  const { run, cancel } = useLatestRequest()
  /** The answers in their order; none while nothing is to be shown. */
  const answers = shallowRef<SearchResult[][]>()
  /** What they answer. */
  const criteria = shallowRef<Criteria>()
  /** A new search is on its way; until then the old rows stay. */
  const isSearching = ref(false)
  const hasFailed = ref(false)
  const page = ref(0)

  const results = computed(() => {
    // A message that arrives meanwhile moves the others on: the last of a page comes again with the next.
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

  /** Counted from 0. Tells whether there is such a page. */
  function turnTo(wanted: number): boolean {
    if (isSearching.value || wanted < 0 || wanted * rowsPerPage >= results.value.length) return false
    page.value = wanted
    if (wanted >= answers.value!.length) void loadMore()
    return true
  }

  /** No answer that is still on its way counts any more. */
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
