import { computed, watch } from 'vue'
import type { Envelope } from '@/core/protocol/envelope'
import type { MainRoot, Root } from '@/core/root'
import { useRoot } from '@/core/root'
import type { Stay } from '@/shared/forms/stay'

/**
 * Gives the patient of the embedding screen, or else of the route. The patient of a component never changes.
 */
export function usePatientRecord(embedPatientUid?: string | null) {
  const root = useRoot<MainRoot>()
  const patientUid = embedPatientUid ?? String(root.$route.params.patient_uid)
  const patientObj = computed(() => root.knownPatient(patientUid))
  return { patientUid, patientObj }
}

/** Loads the current card, for example before changes are merged into it. */
export const refreshCard = async (root: Root, patient_uid: string): Promise<Envelope> =>
  (await root.syncKnownPatients(patient_uid)) ? {} : { error: 'The patient card could not be loaded.' }

/** Loads the current card, then saves the changes. */
export async function changeCard(
  root: MainRoot,
  patient_uid: string,
  step: Stay['step'],
  change: () => Promise<Envelope>,
): Promise<Envelope> {
  const fresh = await step(refreshCard(root, patient_uid))
  return fresh.error ? fresh : change()
}

/**
 * Gives the patient of a form. `close` opens the patient's card; it is also called when the card is no longer
 * available.
 */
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
