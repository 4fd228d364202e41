import { errand } from '@/core/errand'
import type { PatientObj, PatientSub } from '@/core/records/patients'
import { pendingCare } from '@/core/records/patients'
import type { Priority } from '@/core/records/priority'
import { hasSameWords, processHtmlTags, revertEmoji, revertHtmlTags } from '@/core/text'
import { refreshCard } from './patient-record'

/** What goes along when somebody is asked to take over a patient. */
export interface CareRequest {
  recipients: string[]
  notes: string
  priority: Priority
}

export const notesOf = ({ meta }: PatientSub) => revertHtmlTags(revertEmoji(meta?.notes ?? ''))

/** Who has been asked. Whoever waits for a handover is no part of the referral, and the other way round. */
export function askedFor(patient: PatientObj, isReferral: boolean): PatientSub[] {
  const { referrals, handovers } = pendingCare(patient)
  return isReferral ? referrals : handovers
}

export const isAskedAs = (
  asked: PatientSub[],
  { recipients, notes, priority }: CareRequest,
  isSame = hasSameWords,
): boolean =>
  recipients.every((uid) =>
    asked.some(
      (sub) => sub.user_uid === uid && sub.meta?.priority === priority && isSame(notesOf(sub), notes.trim()),
    ),
  )

export const askingForCare = errand<CareRequest & { patient_uid: string; isReferral: boolean }>({
  kind: 'care',
  async findOut(root, { patient_uid, isReferral, ...request }, since) {
    if ((await refreshCard(root, patient_uid)).error) return undefined
    const patient = root.knownPatient(patient_uid)
    const isAsked = isAskedAs(askedFor(patient, isReferral), request)
    const isAnswered = patient.subs.some(
      ({ user_uid, level_since = 0 }) => request.recipients.includes(user_uid) && level_since > since,
    )
    if (patient.level !== 'PRIMARY' || isAsked || isAnswered) return ''
    const kind = isReferral ? 'referral' : 'handover'
    return `Your ${kind} of <b>${processHtmlTags(patient.fullName)}</b> was not sent.`
  },
})
