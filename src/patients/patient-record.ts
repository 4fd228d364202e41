import { computed, onBeforeUnmount, watch } from 'vue'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'

/** The patient of a screen: the one that the embedding screen names, else the route's. A screen serves one for life. */
export function usePatientRecord(embedPatientUid?: string | null) {
  const root = useRoot<MainRoot>()
  const patientUid = embedPatientUid ?? String(root.$route.params.patient_uid)
  const patientObj = computed(() => root.knownPatient(patientUid))
  return { patientUid, patientObj }
}

/** Goes on to another page, unless the user has left this one: nobody's screen may turn into another patient's. */
export function useGoOn() {
  let isOpen = true
  onBeforeUnmount(() => (isOpen = false))
  return (go: () => unknown) => void (isOpen && go())
}

/** The patient of a form. It closes onto their card, also when the user may not see them any more. */
export function usePatientForm() {
  const root = useRoot<MainRoot>()
  const goOn = useGoOn()
  const record = usePatientRecord()
  const close = () => goOn(() => root.$router.remove(`/patients/${record.patientUid}`))
  watch(
    () => record.patientObj.value._loadState === 'NOT_FOUND',
    (isGone) => isGone && close(),
    { immediate: true },
  )
  return { ...record, close }
}
