import { computed, ref, watch } from 'vue'
import { useWhen } from '@/core/use-when'
import { useLatestRequest } from '@/shared/forms/latest-request'

/** How long to wait after the last key press before asking the server (ms). */
const typingPause = 500

export interface PagedQuery {
  offset: number
  limit: number
  text: string
}

export type PagedSearch = ReturnType<typeof usePagedSearch>

/**
 * Gives a list that the server sends page by page, filtered by a text. `load` tells whether the page was
 * loaded.
 */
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
    // A later request has replaced this one.
    if (isLoaded === undefined) return
    hasFailed.value = !isLoaded
    hasLoaded.value ||= isLoaded
  }

  const page = computed({
    get: () => askedPage.value,
    set(wanted) {
      // A changed text starts at its first page, even if the user turns the page before the new results have
      // loaded.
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
    /** Whether a page has ever loaded; until then, "none" must not be shown. */
    hasLoaded,
    reload: () => reload(),
    /** Loads the first page. */
    restart: () => void (page.value = 0),
  }
}
