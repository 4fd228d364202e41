import { computed } from 'vue'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'

/** The patient of a screen: the one that the embedding screen names, else the route's. A screen serves one for life. */
export function usePatientRecord(embedPatientUid?: string | null) {
  const root = useRoot<MainRoot>()
  const patientUid = embedPatientUid ?? String(root.$route.params.patient_uid)
  const patientObj = computed(() => root.knownPatient(patientUid))
  return { patientUid, patientObj }
}
