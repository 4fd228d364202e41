import type { ShallowRef } from 'vue'
import { computed, getCurrentInstance, onBeforeUnmount, ref, shallowRef, watch } from 'vue'
import { dumbSearch } from '@/core/list'
import type { Page } from '@/core/paged-list'
import type { PatientCursor, PatientFilters } from '@/core/protocol/patients'
import type { PatientSkel } from '@/core/records/patients'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { useLatestRequest } from '@/shared/composables/latest-request'

/** After the last letter of a search, before the server is asked. */
const typingPause = 500

/** The patients whose primary carer the user is, filtered, and loaded page by page as their end comes into view. */
export function useOwnPatients(end: Readonly<ShallowRef<HTMLElement | null>>) {
  const root = useRoot<MainRoot>()
  const self = getCurrentInstance()!.proxy!
  const { isRunning: isLoading, run } = useLatestRequest()

  const fields = ref({ searchText: '' })
  const tag = ref<string>()
  /** The last page that came for these filters. */
  const page = shallowRef<Page<PatientCursor>>()
  const hasFailed = ref(false)

  const pool = computed(() =>
    root.myPatientsSkel.filter(
      ({ _primaryCarer, archived }) => _primaryCarer === root.userObj.user_uid && !archived,
    ),
  )
  const patients = computed<PatientSkel[]>(() =>
    dumbSearch(pool.value, fields.value.searchText, ['_s']).filter(
      ({ tags }) => !tag.value || tags.includes(tag.value),
    ),
  )

  async function fetchPage(filters: PatientFilters) {
    const loaded = await root.getMyPatients({ filters })
    // Whether the user sees others' patients decides what an empty list says.
    if (!pool.value.length) await root.getMyPatients({ filters: { archived: false } })
    return loaded
  }

  async function load(olderThan?: Partial<PatientCursor>, delay = 0) {
    const searchString = fields.value.searchText || undefined
    const filters = { archived: false, ownedByUser: true, tag: tag.value, searchString, olderThan }
    const loaded = await run(() => fetchPage(filters), delay)
    if (!loaded) return
    hasFailed.value = !!loaded.error
    if (!loaded.error) page.value = loaded
  }

  const retry = () => void load(page.value?.lastLoaded)

  function start() {
    void root.getMyPatientsTags()
    void load()
  }
  if (root.wsConnected) start()
  root.when(self, 'connected', start)

  watch([() => fields.value.searchText, tag], ([text], [before]) => {
    page.value = undefined
    void load(undefined, text === before ? 0 : typingPause)
  })

  const observer = new IntersectionObserver((entries) => {
    if (entries.at(-1)!.isIntersecting && page.value?.hasMore && !isLoading.value)
      void load(page.value.lastLoaded)
  })
  onBeforeUnmount(() => observer.disconnect())
  watch(
    [page, end],
    () => {
      observer.disconnect()
      // It reports at once when the end is still in view.
      if (end.value) observer.observe(end.value)
    },
    { flush: 'post' },
  )

  /** The server has said that there is nothing for these filters. */
  const isComplete = computed(() => !!page.value && !page.value.hasMore)

  return { fields, tag, pool, patients, isLoading, isComplete, hasFailed, retry }
}
