import { wordSearch } from '@/core/list'
import type { PatientFilters } from '@/core/protocol/patients'
import type { PatientSkel } from '@/core/records/patients'
import type { MainRoot } from '@/core/root'
import { searchable } from '@/core/text'
import type { ListFilter } from '@/lists/list-filters'
import { perRecord } from '@/lists/per-record'

const serverFilters: Record<string, PatientFilters> = {
  PENDING_: { isPending: true },
  'my-patient': { ownedByUser: true },
  _HANDOVER: { isHandover: true },
  _REFERRAL: { isReferral: true },
  UNREAD: { unread: true },
  ARCHIVED: { archived: true },
}

/** Converts the filter of the list to the server's format. */
export const filtersOf = ({ textFind, selectFilter }: ListFilter): PatientFilters => ({
  archived: false,
  ...(selectFilter?.isTag ? { tag: selectFilter.originalTag } : serverFilters[selectFilter?.slug ?? '']),
  ...(textFind && { searchString: textFind }),
})

const words = perRecord((patient: PatientSkel) => searchable(patient._s))

const isUnread = ({ _read, _logRead, level }: PatientSkel): boolean =>
  (!_read || !_logRead) && level !== 'REMOVED'

/** Whether the patient matches the selected filter. The open patient stays in the list of unread ones. */
function isChosen(patient: PatientSkel, { selectFilter }: ListFilter, root: MainRoot): boolean {
  const slug = selectFilter?.slug?.toLowerCase()
  if (!slug) return true
  if (selectFilter!.isTag) return patient.tags.some((tag) => tag.toLowerCase() === slug)
  if (slug === 'my-patient') return patient._primaryCarer === root.userObj.user_uid
  if (slug === 'unread') return isUnread(patient) || patient.patient_uid === root.$route.params.patient_uid
  return !!patient._status?.toLowerCase().includes(slug)
}

const lastTouched = ({ last_update_to_read, last_update }: PatientSkel) =>
  Math.max(last_update_to_read, last_update)

/** Gives the patients that match the filter, in the order of the list. */
export function filterPatients(root: MainRoot): PatientSkel[] {
  const filter = root.patientsFilterObj
  const hasWords = wordSearch(filter.textFind)
  const isFound = (patient: PatientSkel) => !filter.textFind || hasWords(words(patient))
  const { slug } = filter.selectFilter ?? {}
  if (slug === 'DORMANT') return root.myDormantPatients.filter(isFound)
  if (slug === 'ARCHIVED')
    return root.myPatientsSkel
      .filter((patient) => patient.archived && isFound(patient))
      .sort((a, b) => lastTouched(b) - lastTouched(a))
  return root.myPatientsSkel.filter(
    (patient) =>
      !patient.archived &&
      patient.level !== 'READ_ONLY' &&
      isChosen(patient, filter, root) &&
      isFound(patient),
  )
}
