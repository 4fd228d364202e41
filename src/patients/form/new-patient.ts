import { onScopeDispose, reactive, ref, watch } from 'vue'
import type { PracticePatient } from '@/app/top-bar-host'
import { perRoot } from '@/core/per-root'
import type { PersistChange } from '@/core/persist'
import { persist } from '@/core/persist'
import type { ReplyOf } from '@/core/protocol'
import type { Priority } from '@/core/records/priority'
import type { PatientObj } from '@/core/records/patients'
import type { MainRoot, Root } from '@/core/root'
import { isLostReply } from '@/core/socket/messages'
import { useFormDraft } from '@/shared/forms/draft'
import { providerLocations } from '../provider'
import type { PatientForm } from './patient-form'
import { blankIdentifier, blankPatient } from './patient-form'

const draftKey = 'patientDraft'

/** What the screen sends under: while it is on its way, no other screen sends. */
export const sendingKey = 'create-patient'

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
  /** Which patient the form is about: fields that remember what was typed begin anew with each. */
  const round = ref(0)
  const draft = useFormDraft(draftKey, form, makeBlank)
  /** The form as the draft had it. */
  let untouched = ''

  /** The rules of the form hold on to its patient: the fields change, not the object. */
  function begin({ patientObj, caseObj, createdUid }: Partial<NewPatient> = {}) {
    const blank = makeBlank()
    Object.assign(form.patientObj, blank.patientObj, patientObj)
    form.caseObj = { ...blank.caseObj, ...caseObj }
    form.createdUid = createdUid ?? null
    round.value++
  }

  function restore() {
    const written = draft.restore()
    begin(written)
    untouched = JSON.stringify(form)
    return !!written.patientObj
  }
  // After a reload the user's places arrive later than the form.
  if (!restore() && !providerLocations(root).length)
    watch(
      () => providerLocations(root).length,
      () => (form.patientObj.provider = primaryProvider(root)),
      { once: true },
    )
  // Somebody left while this patient was sent, and is back: the draft tells what has become of it.
  if (root.isLoading(sendingKey)) watch(() => root.isLoading(sendingKey), restore, { once: true })

  // Another page has sent what stands here, too.
  const store = persist.user
  const follow = ({ newValue }: PersistChange) => {
    const isUntouched = JSON.stringify(form) === untouched && !root.isLoading(sendingKey)
    if (newValue === null && isUntouched) restore()
  }
  store.on(draftKey, follow)
  onScopeDispose(() => store.off(draftKey, follow))

  function reset() {
    begin()
    draft.forget()
  }

  /** Takes over who is open in the practice system. What was written about somebody else goes with them. */
  function importPatient(patient: PracticePatient) {
    const { first_name, last_name, dob } = patient
    const identity = { first_name, last_name, dob: dob?.slice(0, 10) }
    const isSomebodyElse = (Object.keys(identity) as (keyof typeof identity)[]).some(
      (field) => form.patientObj[field] && form.patientObj[field] !== identity[field],
    )
    Object.assign(form.patientObj, patient)
    if (!isSomebodyElse) return
    form.patientObj.identifiers = [blankIdentifier()]
    const { enabled, team_uids } = form.caseObj
    form.caseObj = { ...blankCase(), enabled, team_uids }
    round.value++
  }

  return { form, round, reset, importPatient, keep: draft.keep }
}

const written = ['first_name', 'last_name', 'dob', 'clinical_info'] as const

/** A card that left and may have arrived, and which patients are others. */
interface Attempt {
  at: number
  others: Set<string>
}

/** The clocks of server and device may differ by this much. */
const drift = 10 * 60_000

const attempts = perRoot(
  (): { last?: Attempt } => ({}),
  (root) => root.patientObjStore,
)

/** Makes the card once: after an answer that was lost, the next try finds what the first one has made. */
export async function makeCard(
  root: MainRoot,
  patient: Partial<PatientObj>,
): Promise<ReplyOf<'create-patient'>> {
  const kept = attempts(root)
  const { last } = kept
  if (last) {
    const { error } = await root.getMyPatients({ filters: { archived: false } }, { forceFetch: true })
    if (error) return { error }
    const made = root.patientObjStore.find(
      (one) =>
        !last.others.has(one.patient_uid) &&
        (one.date_created ?? 0) > last.at - drift &&
        one.creator_uid === root.userObj.user_uid &&
        written.every((field) => (one[field] || null) === (patient[field] || null)),
    )
    if (made) {
      kept.last = undefined
      return { data: { patient_uid: made.patient_uid } }
    }
  }
  const attempt = last ?? {
    at: Date.now(),
    others: new Set(root.patientObjStore.map(({ patient_uid }) => patient_uid)),
  }
  const reply = await root.createPatient(patient)
  kept.last = isLostReply(reply) ? attempt : undefined
  return reply
}
