import { computed, onBeforeUnmount, watch } from 'vue'
import type { Envelope } from '@/core/protocol/envelope'
import type { PatientObj } from '@/core/records/patients'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'

/** The patient of a screen: the one that the embedding screen names, else the route's. A screen serves one for life. */
export function usePatientRecord(embedPatientUid?: string | null) {
  const root = useRoot<MainRoot>()
  const patientUid = embedPatientUid ?? String(root.$route.params.patient_uid)
  const patientObj = computed(() => root.knownPatient(patientUid))
  return { patientUid, patientObj }
}

/** Whether the user is still on this page. What comes late must not turn another patient's page into this one's. */
export function useIsHere() {
  let isOpen = true
  onBeforeUnmount(() => (isOpen = false))
  return () => isOpen
}

/** Who has gone on to another patient must not take a refusal for theirs. */
export function useNamedRefusals(patient: () => PatientObj) {
  const isHere = useIsHere()
  return async (answer: Promise<Envelope>): Promise<Envelope> => {
    const { error } = await answer
    const { fullName } = patient()
    return error && fullName && !isHere() ? { error: `${fullName}: ${error}` } : answer
  }
}

/** The patient of a form. It closes onto their card, also when the user may not see them any more. */
export function usePatientForm() {
  const root = useRoot<MainRoot>()
  const isHere = useIsHere()
  const record = usePatientRecord()
  const { patientUid, patientObj } = record
  const close = () => void (isHere() && root.$router.remove(`/patients/${patientUid}`))
  watch(
    () => patientObj.value._loadState === 'NOT_FOUND',
    (isGone) => isGone && close(),
    { immediate: true },
  )

  return { ...record, close, named: useNamedRefusals(() => patientObj.value) }
}
