import { computed, reactive, ref, shallowRef, watch } from 'vue'
import type { Envelope } from '@/core/protocol'
import { useRoot } from '@/core/root'
import { useWhen } from '@/core/use-when'
import type { SearchCriteria } from '@/pickers/search-form'
import { useLatestRequest } from '@/shared/forms/latest-request'
import { useSubmit } from '@/shared/forms/submit'

const minLength = 2
const typingPause = 500

/** Gives the search of a page of the staff console, with its results. */
export function useStaffSearch<Row>(find: (searchText: string) => Promise<Envelope<Row[]>>) {
  const root = useRoot()
  const { isRunning: isSearching, run, cancel } = useLatestRequest()
  const fields = ref<SearchCriteria>({ searchText: '' })
  const write = (criteria: SearchCriteria) => (fields.value = criteria)
  const text = computed(() => fields.value.searchText?.trim() ?? '')
  const rows = shallowRef<Row[]>([])
  const hasFailed = ref(false)
  const isLongEnough = computed(() => text.value.length >= minLength)

  async function search(delay = 0) {
    const reply = await run(() => find(text.value), delay)
    if (!reply) return false
    hasFailed.value = !root.succeeded(reply)
    rows.value = reply.data ?? []
    return !hasFailed.value
  }
  /**
   * Searches again and gives the current row, because the shown one may be old and changed by another member
   * of staff.
   */
  const renewed = async (isIt: (row: Row) => boolean) =>
    (await search()) ? rows.value.find(isIt) : undefined

  watch(text, () => {
    if (isLongEnough.value) return void search(typingPause)
    cancel()
    hasFailed.value = false
    rows.value = []
  })

  useWhen('connected', () => void (hasFailed.value && search()))

  const { sending, submit } = useSubmit()
  /**
   * Sends a change and searches again, also after a failure: a change whose answer was lost may have been
   * made.
   */
  async function change(command: () => Promise<Envelope>) {
    const reply = await submit(command, (done) => done.message && root.$toaster.response(done))
    if (isLongEnough.value) void search()
    return !!reply
  }

  return reactive({
    fields,
    write,
    text,
    isLongEnough,
    rows,
    isSearching,
    hasFailed,
    search,
    renewed,
    sending,
    change,
  })
}

export type StaffSearch<Row> = ReturnType<typeof useStaffSearch<Row>>
