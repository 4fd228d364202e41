import type { Ref } from 'vue'
import { computed, ref, watch } from 'vue'
import type { PatientSkel } from '@/core/records/patients'

/** Patients that others have been asked about, or the user, stay as they are. */
export const isSelectable = ({ _isInOrOutBound }: PatientSkel): boolean => !_isInOrOutBound

/**
 * Several patients of the list, for what can be done to all of them. Whoever is asked about, archived or read
 * meanwhile drops out.
 */
export function useSelection(
  listed: () => PatientSkel[],
  known: (patient_uid: string) => PatientSkel | undefined,
) {
  function selection(isFit: (patient: PatientSkel) => boolean) {
    const uids = ref<string[]>([])
    const isStillFit = (uid: string) => {
      const patient = known(uid)
      return !!patient && isSelectable(patient) && isFit(patient)
    }
    return computed({ get: () => uids.value.filter(isStillFit), set: (now) => (uids.value = now) })
  }
  const selectedArchive = selection(({ archived }) => !archived)
  const selectedMarkRead = selection(({ archived, _read }) => !archived && !_read)
  const selectedRestore = selection(({ archived }) => !!archived)
  const selected = computed(() => [
    ...selectedArchive.value,
    ...selectedMarkRead.value,
    ...selectedRestore.value,
  ])
  const isSelected = ({ patient_uid }: PatientSkel) => selected.value.includes(patient_uid)

  /** What can be done to a patient may have changed since it was selected. */
  function select({ patient_uid, archived, _read }: PatientSkel, isOn: boolean) {
    const put = (list: Ref<string[]>, isIn: boolean) => {
      const others = list.value.filter((uid) => uid !== patient_uid)
      list.value = isIn ? [...others, patient_uid] : others
    }
    put(selectedArchive, isOn && !archived)
    put(selectedMarkRead, isOn && !archived && !_read)
    put(selectedRestore, isOn && !!archived)
  }

  /** The last box that was ticked or emptied: with the shift key, all rows up to the next one follow. */
  let last: { uid: string; isOn: boolean } | undefined

  function toggle(patient: PatientSkel, withShift = false) {
    const isOn = !isSelected(patient)
    const uid = patient.patient_uid
    const positionOf = (wanted?: string) => listed().findIndex(({ patient_uid }) => patient_uid === wanted)
    const at = positionOf(uid)
    const before = withShift ? positionOf(last?.uid) : -1
    const from = before < 0 ? at : before
    const range = listed().slice(Math.min(at, from), Math.max(at, from) + 1)
    for (const one of range) if (isSelectable(one) && isSelected(one) !== isOn) select(one, isOn)
    last = { uid, isOn }
  }

  function clear() {
    selectedArchive.value = selectedMarkRead.value = selectedRestore.value = []
  }
  watch(
    () => selected.value.length,
    (count) => count || (last = undefined),
  )

  return { selectedArchive, selectedMarkRead, selectedRestore, selected, isSelected, toggle, clear }
}
