import { formatRelativeTimeVerbose } from '@/core/dates'
import type { ReplyOf } from '@/core/protocol'
import type { CaseForm } from '@/core/protocol/cases'
import type { ChatGroupsQuery } from '@/core/protocol/messages'
import type { MainRoot } from '@/core/root'
import { sendOnce } from '@/core/send-once'
import { isLostReply } from '@/core/socket/messages'
import type { CaseThread } from '@/core/store/chat-lists'
import { hasSameWords, processHtmlTags, wordsOf } from '@/core/text'

type Created = ReplyOf<'team-create-case'>

const ownOnes: ChatGroupsQuery = { filters: { state: ['OPEN', 'CLOSED'], createdByUser: true } }

/** When the newest of the user's own cases was made, by the server's clock. */
const newestOf = ({ caseThreads }: MainRoot) =>
  Math.max(0, ...caseThreads.map(({ date_created }) => date_created))

const isMadeOf =
  ({ subject, message, team_uids = [], ...form }: CaseForm) =>
  ({ cases }: CaseThread) =>
    cases.some((one) => hasSameWords(one.subject, subject) && hasSameWords(one.message, message)) &&
    team_uids.every((uid) => cases.some(({ team_uid }) => team_uid === uid)) &&
    (['priority', 'patient_uid'] as const).every(
      (field) => (cases[0]![field] || null) === (form[field] || null),
    )

/** Whether the form may be a corrected version of the case, rather than another one. */
function isAlike({ cases: [sent] }: CaseThread, { subject, message, patient_uid }: CaseForm): boolean {
  const words = wordsOf(subject)
  const shared = wordsOf(sent!.subject).filter((word) => words.includes(word))
  return (
    (!!message && message === sent!.message) ||
    (!!patient_uid && patient_uid === sent!.patient_uid) ||
    shared.length >= words.length / 2
  )
}

function wantsAnother(root: MainRoot, { cases, date_created }: CaseThread): Promise<boolean> {
  const names = cases.map(({ individual_uid, team_uid }) =>
    individual_uid ? root.knownUser(individual_uid).fullName : root.knownTeam(team_uid).name,
  )
  const [subject, recipients] = [cases[0]!.subject!, names.filter(Boolean).join(', ')].map(processHtmlTags)
  const time = formatRelativeTimeVerbose(date_created)
  const question = `You sent <b>${subject}</b> to <b>${recipients}</b> (${time}).`
  const buttons = { yesText: 'Send Again', noText: 'Cancel' }
  return root.$prompt.yesNo('Send this case again?', question, buttons).answer
}

const answerFor = ({ group_uid, cases }: CaseThread, { team_uids }: CaseForm): Created => {
  const { team_uid, case_id } = cases.find((one) => one.team_uid === team_uids?.[0]) ?? cases[0]!
  return {
    data: [{ group_uid, team_uid: team_uid!, case_id: case_id! }],
    message: 'The case has been sent',
  }
}

/**
 * Sends a case once, also when the page was left before the answer came. What is not certainly the same is left
 * to the user.
 */
export function useCaseCreation(root: MainRoot) {
  const send = sendOnce<CaseForm, Created, number, CaseThread>(root, 'case', {
    keptAs: 'caseWithoutAnswer',
    async mark() {
      // The newest of the older ones has to be known.
      await root.getMyCaseGroups(ownOnes)
      return newestOf(root)
    },
    async search(newest, form) {
      const { error } = await root.getMyCaseGroups(ownOnes, { forceFetch: true })
      const since = root.caseThreads.filter(({ date_created }) => date_created > newest)
      return { error, made: since.find(isMadeOf(form)) }
    },
    send: (form) => root.teamCreateCase(form),
    async found(made, form, isCertain) {
      if (isCertain) return answerFor(made, form)
      const isAnother = !isAlike(made, form) || (await wantsAnother(root, made))
      // The next press asks again: what stands in the form still looks as if it had not been sent.
      return isAnother ? undefined : { error: 'The case was not sent again' }
    },
  })

  return async (form: CaseForm): Promise<Created> => {
    const reply = await send(form)
    // Whoever has left the form meanwhile must know what this is about.
    if (isLostReply(reply)) return { error: 'The connection was lost, please send the case again.' }
    const isThere = !!reply.data?.[0]?.case_id
    if (!isThere && !reply.error) return { error: 'Ooops... unable to create case, please try later.' }
    return reply
  }
}
