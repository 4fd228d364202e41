import { latestTime, once } from '@/core/once'
import type { PatientObj, PatientSub } from '@/core/records/patients'
import { pendingCare } from '@/core/records/patients'
import type { Priority } from '@/core/records/priority'
import { hasSameWords, processHtmlTags, revertEmoji, revertHtmlTags } from '@/core/text'
import { refreshCard } from './patient-record'

/** A referral or handover. */
export interface CareRequest {
  recipients: string[]
  notes: string
  priority: Priority
}

export const notesOf = ({ meta }: PatientSub) => revertHtmlTags(revertEmoji(meta?.notes ?? ''))

/** Gives the users with an open referral or an open handover. */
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

type Asked = CareRequest & { patient_uid: string; isReferral: boolean }

export const askingForCare = once<Asked, number, true>({
  kind: 'care',
  mark: latestTime,
  async find(root, { patient_uid, isReferral, ...request }, since) {
    const { error } = await refreshCard(root, patient_uid)
    const patient = root.knownPatient(patient_uid)
    const isAnswered = patient.subs.some(
      ({ user_uid, level_since = 0 }) => request.recipients.includes(user_uid) && level_since > since,
    )
    return { error, made: isAskedAs(askedFor(patient, isReferral), request) || isAnswered || undefined }
  },
  missing(root, { patient_uid, isReferral }, made) {
    const { level, fullName } = root.knownPatient(patient_uid)
    const kind = isReferral ? 'referral' : 'handover'
    if (!made && level === 'PRIMARY')
      return `Your ${kind} of <b>${processHtmlTags(fullName)}</b> was not sent.`
  },
})
