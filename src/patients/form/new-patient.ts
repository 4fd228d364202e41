import { reactive, watch } from 'vue'
import type { ReplyOf } from '@/core/protocol'
import type { Priority } from '@/core/records/priority'
import type { PatientObj } from '@/core/records/patients'
import type { MainRoot, Root } from '@/core/root'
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

const written = ['first_name', 'last_name', 'dob', 'clinical_info'] as const

/** Makes the card once: after an answer that was lost, the next try finds what the first one has made. */
export function usePatientCreation(root: MainRoot) {
  let known: Set<string> | undefined

  return async (patient: Partial<PatientObj>): Promise<ReplyOf<'create-patient'>> => {
    if (known) {
      await root.getMyPatients({ filters: { archived: false } }, { forceFetch: true })
      const made = root.patientObjStore.find(
        (one) =>
          !known!.has(one.patient_uid) &&
          one.creator_uid === root.userObj.user_uid &&
          written.every((field) => (one[field] || null) === (patient[field] || null)),
      )
      if (made) return { data: { patient_uid: made.patient_uid } }
    }
    known ??= new Set(root.patientObjStore.map(({ patient_uid }) => patient_uid))
    return root.createPatient(patient)
  }
}
