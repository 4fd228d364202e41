import { reactive, ref, watch } from 'vue'
import type { PracticePatient } from '@/app/top-bar-host'
import { dayOf, formatCompactDate } from '@/core/dates'
import { latestTime, once } from '@/core/once'
import type { ReplyOf } from '@/core/protocol'
import type { Priority } from '@/core/records/priority'
import type { PatientObj } from '@/core/records/patients'
import type { Root } from '@/core/root'
import { hasSameWords, processHtmlTags } from '@/core/text'
import { forgetFiles } from '@/shared/files/upload/kept-files'
import { useFormDraft } from '@/shared/forms/draft'
import { providerLocations } from '../provider'
import type { PatientForm } from './patient-form'
import { blankIdentifier, blankPatient } from './patient-form'

export const draftKey = 'patientDraft'

/** Key of the request, which prevents another screen from sending at the same time. */
export const sendingKey = 'create-patient'

export const blankCase = () => ({
  enabled: false,
  subject: null as string | null,
  message: null as string | null,
  priority: 'NORMAL' as Priority,
  team_uids: [] as string[],
})

export type NewPatientForm = PatientForm & { org_uid: string | null; org_available: boolean }

/** The form for a new patient and for an optional case about the patient. */
export interface NewPatient {
  patientObj: NewPatientForm
  caseObj: ReturnType<typeof blankCase>
  /** Uid of the patient if only the case still has to be sent. */
  createdUid: string | null
}

/** Gives the user's primary provider number, the default of the form. */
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
  /** Rises with each new patient, to reset fields with a state of their own. */
  const round = ref(0)
  /** The form contains a restored draft, which may be about another patient. */
  const isResumed = ref(false)
  const draft = useFormDraft(draftKey, form, makeBlank, begin)

  /** Fills in the form. Keeps the object `patientObj`, because the rules refer to it. */
  function begin({ patientObj, caseObj, createdUid }: Partial<NewPatient> = {}) {
    const blank = makeBlank()
    Object.assign(form.patientObj, blank.patientObj, patientObj)
    form.caseObj = { ...blank.caseObj, ...caseObj }
    form.createdUid = createdUid ?? null
    isResumed.value = !!patientObj
    round.value++
  }

  const written = draft.restore()
  begin(written)
  // Deletes the files of the previous patient.
  watch(round, () => forgetFiles(draftKey), { flush: 'sync' })
  // Fills in the provider number later if the user's locations have not loaded yet.
  if (!written.patientObj && !providerLocations(root).length)
    watch(
      () => providerLocations(root).length,
      () => (form.patientObj.provider = primaryProvider(root)),
      { once: true },
    )

  function reset() {
    begin()
    draft.forget()
  }

  /**
   * Imports the patient who is open in the practice system. Deletes the identifiers and the text of the case
   * if they are about a different patient.
   */
  function importPatient(patient: PracticePatient) {
    const { first_name, last_name, dob } = patient
    const identity = { first_name, last_name, dob: dob && dayOf(dob) }
    const isSomebodyElse = (Object.keys(identity) as (keyof typeof identity)[]).some(
      (field) => form.patientObj[field] && form.patientObj[field] !== identity[field],
    )
    Object.assign(form.patientObj, patient, identity)
    if (!isSomebodyElse) return
    form.patientObj.identifiers = [blankIdentifier()]
    const { enabled, team_uids } = form.caseObj
    form.caseObj = { ...blankCase(), enabled, team_uids }
    round.value++
  }

  function forget() {
    draft.forget()
    forgetFiles(draftKey)
  }

  return { form, round, isResumed, reset, importPatient, isBlank: draft.isBlank, keep: draft.keep, forget }
}

type Card = Partial<PatientObj>

const written = ['first_name', 'last_name', 'dob', 'clinical_info'] as const

/** Gives the name and date of birth. */
const identityOf = ({ first_name, last_name, dob }: Card) =>
  [first_name, last_name, formatCompactDate(dob)].filter(Boolean).join(' ')

export const makingCard = once<Card, { since: number; others: string[] }, string>({
  kind: 'card',
  mark(root) {
    const since = latestTime(root)
    const others = root.patientObjStore.filter(({ date_created }) => (date_created ?? 0) > since)
    return { since, others: others.map(({ patient_uid }) => patient_uid) }
  },
  async find(root, sent, { since, others }) {
    const { error } = await root.getMyPatients({ filters: { archived: false } }, { forceFetch: true })
    const made = root.patientObjStore.find(
      (one) =>
        !others.includes(one.patient_uid) &&
        (one.date_created ?? 0) > since &&
        one.creator_uid === root.userObj.user_uid &&
        written.every((field) => hasSameWords(one[field], sent[field])),
    )
    return { error, made: made?.patient_uid }
  },
  missing: (_, card, made) =>
    made ? undefined : `The card of <b>${processHtmlTags(identityOf(card))}</b> was not created.`,
})

/** Creates a card, and prevents a duplicate after a lost answer. */
export const makeCard = (root: Root, card: Card) =>
  makingCard.send(root, card, async (made): Promise<ReplyOf<'create-patient'>> =>
    made ? { data: { patient_uid: made } } : root.createPatient(card),
  )
