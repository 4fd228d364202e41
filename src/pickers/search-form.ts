import { reactive, toRaw, watch } from 'vue'
import type { MedicalLocation } from '@/core/protocol/lookups'
import { perRoot } from '@/core/per-root'
import { isSame } from '@/core/plain'
import { useRoot } from '@/core/root'
import type { ChosenWork } from '@/shared/forms/fields/professions'
import { customBeforeRouteLeave } from '@/shared/forms/route-leave'

/** The criteria of a search. The form shows only the fields that exist when it opens. */
export interface SearchCriteria {
  searchText?: string | null
  medicalLocation?: MedicalLocation | null
  specialty?: ChosenWork | null
  profession?: ChosenWork | null
  /** The caller provides the field for it. */
  org_uid?: string | null
}

type Criterion = keyof SearchCriteria
const criteria: Criterion[] = ['searchText', 'medicalLocation', 'specialty', 'profession', 'org_uid']

/** The last search of each path. */
const searchFormRouteValues = perRoot((root) => {
  const values = new Map<string, SearchCriteria>()
  root.when(root, 'logout-complete', () => values.clear())
  return values
})

/**
 * Stores the search of a screen and marks its history entry with "?s". The search is restored when the user
 * returns to this entry, but not when the screen is opened again.
 */
function useRouteValues(current: () => SearchCriteria): SearchCriteria | undefined {
  const root = useRoot()
  const values = searchFormRouteValues(root)
  const { path, query } = root.$route
  const isReturn = 's' in query
  const restored = isReturn ? values.get(path) : undefined
  if (!isReturn) {
    values.delete(path)
    void root.$router.replace({ path, query: { ...query, s: null } })
  }
  customBeforeRouteLeave((to, from) => {
    if (to.path === from.path && 's' in from.query) return false
    values.set(from.path, { ...current() })
  })
  return restored
}

/**
 * Keeps an own copy of the criteria, because two of them can change before the parent has updated the first.
 */
export function useSearchForm(
  given: () => SearchCriteria,
  restoresValues: boolean,
  changed: (form: SearchCriteria) => void,
) {
  const used = criteria.filter((criterion) => criterion in given())
  const pick = (source: SearchCriteria): SearchCriteria =>
    Object.fromEntries(
      used.filter((criterion) => criterion in source).map((criterion) => [criterion, source[criterion]]),
    )
  const form = reactive(pick(given()))
  function write(changes: SearchCriteria) {
    Object.assign(form, pick(changes))
    changed({ ...toRaw(form) })
  }

  watch(
    () => pick(given()),
    (wanted) => !isSame(wanted, toRaw(form)) && Object.assign(form, wanted),
  )
  const restored = restoresValues && useRouteValues(() => toRaw(form))
  if (restored) write(restored)

  return { used: new Set(used), form, write }
}
