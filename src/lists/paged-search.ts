import { ref, watch } from 'vue'
import { useWhen } from '@/core/use-when'
import { useLatestRequest } from '@/shared/forms/latest-request'

const itemsPer = 20
/** After the last letter, before the server is asked. */
const typingPause = 500

export interface PagedQuery {
  offset: number
  limit: number
  text: string
}

export type PagedSearch = ReturnType<typeof usePagedSearch>

/** A list of which the server sends one page at a time, narrowed by a text. `load` tells whether the page has come. */
export function usePagedSearch(load: (query: PagedQuery) => Promise<boolean>) {
  const { isRunning: isLoading, run } = useLatestRequest()

  const filtersConfig = ref<{ searchText: string | null }>({ searchText: '' })
  const page = ref(0)
  const hasFailed = ref(false)
  const hasLoaded = ref(false)

  async function reload(delay = 0) {
    const query = () => ({
      offset: page.value * itemsPer,
      limit: itemsPer,
      text: filtersConfig.value.searchText ?? '',
    })
    const isLoaded = await run(() => load(query()), delay)
    // A later request has taken over.
    if (isLoaded === undefined) return
    hasFailed.value = !isLoaded
    hasLoaded.value ||= isLoaded
  }

  let delay = 0
  watch(
    () => filtersConfig.value.searchText,
    () => {
      page.value = 0
      delay = typingPause
    },
    { flush: 'sync' },
  )
  watch([() => filtersConfig.value.searchText, page], () => {
    void reload(delay)
    delay = 0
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
    restart: () => (page.value ? void (page.value = 0) : void reload()),
  }
}
