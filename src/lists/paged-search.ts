import { computed, ref, watch } from 'vue'
import { useWhen } from '@/core/use-when'
import { useLatestRequest } from '@/shared/forms/latest-request'

/** After the last letter, before the server is asked. */
const typingPause = 500

export interface PagedQuery {
  offset: number
  limit: number
  text: string
}

export type PagedSearch = ReturnType<typeof usePagedSearch>

/** A list of which the server sends one page at a time, narrowed by a text. `load` tells whether the page has come. */
export function usePagedSearch(load: (query: PagedQuery) => Promise<boolean>, itemsPer = 20) {
  const { isRunning: isLoading, run } = useLatestRequest()

  const filtersConfig = ref<{ searchText: string | null }>({ searchText: '' })
  const text = () => filtersConfig.value.searchText ?? ''
  let askedText = ''
  const askedPage = ref(0)
  const hasFailed = ref(false)
  const hasLoaded = ref(false)

  async function reload(delay = 0) {
    const isLoaded = await run(() => {
      askedText = text()
      return load({ offset: askedPage.value * itemsPer, limit: itemsPer, text: askedText })
    }, delay)
    // A later request has taken over.
    if (isLoaded === undefined) return
    hasFailed.value = !isLoaded
    hasLoaded.value ||= isLoaded
  }

  const page = computed({
    get: () => askedPage.value,
    set(wanted) {
      // Another text begins with its first page, also for whoever turns the old ones while typing.
      askedPage.value = text() === askedText ? wanted : 0
      void reload()
    },
  })
  watch(text, () => {
    askedPage.value = 0
    void reload(typingPause)
  })
  useWhen('connected', () => void reload())
  void reload()

  return {
    filtersConfig,
    page,
    isLoading,
    hasFailed,
    /** There was a good answer, so that "none" can be said. */
    hasLoaded,
    reload: () => reload(),
    /** Begins again at the first page. */
    restart: () => void (page.value = 0),
  }
}
