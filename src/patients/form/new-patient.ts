import { reactive, watch } from 'vue'
import type { Priority } from '@/core/records/priority'
import type { Root } from '@/core/root'
import { useFormDraft } from '@/shared/composables/draft'
import { providerLocations } from '../provider'
import type { PatientForm } from './patient-form'
import { blankPatient } from './patient-form'

export const blankCase = () => ({
  enabled: false,
  subject: null as string | null,
  message: null as string | null,
  priority: 'NORMAL' as Priority,
  team_uids: [] as string[],
})

export type NewPatientForm = PatientForm & { org_uid: string | null; org_available: boolean }

/** What is being written about a new patient, and about the case that may go to teams with the card. */
export interface NewPatient {
  patientObj: NewPatientForm
  caseObj: ReturnType<typeof blankCase>
  /** The patient is there already, and only the case still has to go. */
  createdUid: string | null
}

/** The user's own number goes along unless they say otherwise. */
const primaryProvider = (root: Root) => {
  const location = providerLocations(root).find(({ primary }) => primary)
  return location ? { text: location.text, mloc_uid: location.mloc_uid } : null
}

export function useNewPatient(root: Root) {
  const makeBlank = (): NewPatient => ({
    patientObj: { ...blankPatient(), provider: primaryProvider(root), org_uid: null, org_available: false },
    caseObj: blankCase(),
    createdUid: null,
  })
  const form: NewPatient = reactive(makeBlank())
  const draft = useFormDraft('patientDraft', form, makeBlank)
  const { patientObj, caseObj, createdUid } = draft.restore()
  Object.assign(form.patientObj, patientObj)
  Object.assign(form.caseObj, caseObj)
  form.createdUid = createdUid ?? null
  // After a reload the user's places arrive later than the form.
  if (!patientObj && !providerLocations(root).length)
    watch(
      () => providerLocations(root).length,
      () => (form.patientObj.provider = primaryProvider(root)),
      { once: true },
    )

  function reset() {
    Object.assign(form, makeBlank())
    draft.forget()
  }
  return { form, reset }
}
