import type { CaseForm } from '@/core/protocol/cases'
import type { CaseThread } from '@/core/store/chat-lists'
import { hasSameWords, wordsOf } from '@/core/text'

/** So long a case counts as just sent (ms). */
const recently = 15 * 60_000

/** Teams and people. */
const recipientsOf = ({ team_uids = [], user_uids = [], user_uid }: CaseForm): string[] =>
  [...team_uids, ...user_uids, user_uid ?? []].flat()

const hasGot =
  ({ cases }: CaseThread) =>
  (uid: string) =>
    cases.some(({ team_uid, individual_uid }) => uid === team_uid || uid === individual_uid)

/** Whether somebody got the same matter. */
export const isAbout =
  (form: CaseForm) =>
  (sent: CaseThread): boolean =>
    recipientsOf(form).some(hasGot(sent)) &&
    (sent.cases[0]!.patient_uid || null) === (form.patient_uid || null) &&
    hasSameWords(sent.cases[0]!.subject, form.subject)

/** Whether the server may have made the case of this form. */
export const isMadeOf =
  (form: CaseForm) =>
  (sent: CaseThread): boolean =>
    isAbout(form)(sent) &&
    recipientsOf(form).every(hasGot(sent)) &&
    hasSameWords(sent.cases[0]!.message, form.message) &&
    (sent.cases[0]!.priority || null) === (form.priority || null)

/** Another tab may have gone on with the same draft, and sent it. */
export const isJustSent =
  (form: CaseForm) =>
  (sent: CaseThread): boolean => {
    // A team may write the same to many people.
    if (form.user_uid || form.transient || !isAbout(form)(sent)) return false
    const { state, message } = sent.cases[0]!
    const isSame = !message || !form.message || hasSameWords(message, form.message)
    return isSame && state === 'OPEN' && Date.now() - sent.date_created < recently
  }

/** Whether the form may be a corrected version of the case, rather than another one. */
export function isAlike({ cases: [sent] }: CaseThread, { subject, message, patient_uid }: CaseForm): boolean {
  const words = wordsOf(subject)
  const shared = wordsOf(sent!.subject).filter((word) => words.includes(word))
  return (
    (!!message && message === sent!.message) ||
    (!!patient_uid && patient_uid === sent!.patient_uid) ||
    shared.length >= words.length / 2
  )
}
