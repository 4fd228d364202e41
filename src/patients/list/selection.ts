import { computed, ref, watch } from 'vue'
import type { PatientSkel } from '@/core/records/patients'

/** Patients that others have been asked about, or the user, stay as they are. */
export const isSelectable = ({ _isInOrOutBound }: PatientSkel): boolean => !_isInOrOutBound

/** Several patients of the list, for what can be done to all of them. */
export function useSelection(listed: () => PatientSkel[]) {
  const selectedArchive = ref<string[]>([])
  const selectedMarkRead = ref<string[]>([])
  const selectedRestore = ref<string[]>([])
  const selected = computed(() => [
    ...selectedArchive.value,
    ...selectedMarkRead.value,
    ...selectedRestore.value,
  ])
  const isSelected = ({ patient_uid }: PatientSkel) => selected.value.includes(patient_uid)

  const put = (list: string[], uid: string, isOn: boolean) => [
    ...list.filter((one) => one !== uid),
    ...(isOn ? [uid] : []),
  ]

  function select(patient: PatientSkel, isOn: boolean) {
    const uid = patient.patient_uid
    if (patient.archived) {
      selectedRestore.value = put(selectedRestore.value, uid, isOn)
      return
    }
    selectedArchive.value = put(selectedArchive.value, uid, isOn)
    selectedMarkRead.value = put(selectedMarkRead.value, uid, isOn && !patient._read)
  }

  /** The last box that was ticked or emptied: with the shift key, all rows up to the next one follow. */
  let last: { uid: string; isOn: boolean } | undefined

  function toggle(patient: PatientSkel, withShift = false) {
    const isOn = !isSelected(patient)
    const uid = patient.patient_uid
    const at = listed().findIndex((one) => one.patient_uid === uid)
    const from = withShift && last ? listed().findIndex((one) => one.patient_uid === last!.uid) : at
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
