import { computed, watch } from 'vue'
import type { Envelope } from '@/core/protocol/envelope'
import type { MainRoot, Root } from '@/core/root'
import { useRoot } from '@/core/root'
import type { Stay } from '@/shared/forms/stay'

/** The patient of a screen: the one that the embedding screen names, else the route's. A screen serves one for life. */
export function usePatientRecord(embedPatientUid?: string | null) {
  const root = useRoot<MainRoot>()
  const patientUid = embedPatientUid ?? String(root.$route.params.patient_uid)
  const patientObj = computed(() => root.knownPatient(patientUid))
  return { patientUid, patientObj }
}

/** Brings a card up to date before somebody's changes are joined with it. */
export const refreshCard = async (root: Root, patient_uid: string): Promise<Envelope> =>
  (await root.syncKnownPatients(patient_uid)) ? {} : { error: 'The patient card could not be loaded.' }

/** Saves changes of a card that join it as it is now. */
export async function changeCard(
  root: MainRoot,
  patient_uid: string,
  step: Stay['step'],
  change: () => Promise<Envelope>,
): Promise<Envelope> {
  const fresh = await step(refreshCard(root, patient_uid))
  return fresh.error ? fresh : change()
}

/** The patient of a form. It closes onto their card, also when the user may not see them any more. */
export function usePatientForm() {
  const root = useRoot<MainRoot>()
  const record = usePatientRecord()
  const { patientUid, patientObj } = record
  const close = () => void root.$router.remove(`/patients/${patientUid}`)
  watch(
    () => patientObj.value._loadState === 'NOT_FOUND',
    (isGone) => isGone && close(),
    { immediate: true },
  )

  return { ...record, close }
}
