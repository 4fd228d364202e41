import type { Ref } from 'vue'
import { computed, ref, watch } from 'vue'
import type { PatientSkel } from '@/core/records/patients'

/** Patients with an open referral or handover cannot be selected. */
export const isSelectable = ({ _isInOrOutBound }: PatientSkel): boolean => !_isInOrOutBound

/**
 * Manages the selected patients for each action. Patients drop out when the action is no longer possible, for
 * example because they were archived elsewhere.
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

  /**
   * Updates the lists of all actions, because the possible actions may have changed since the last selection.
   */
  function select({ patient_uid, archived, _read }: PatientSkel, isOn: boolean) {
    const put = (list: Ref<string[]>, isIn: boolean) => {
      const others = list.value.filter((uid) => uid !== patient_uid)
      list.value = isIn ? [...others, patient_uid] : others
    }
    put(selectedArchive, isOn && !archived)
    put(selectedMarkRead, isOn && !archived && !_read)
    put(selectedRestore, isOn && !!archived)
  }

  /** The last changed checkbox. With the shift key, all rows from there to the next one change, too. */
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
