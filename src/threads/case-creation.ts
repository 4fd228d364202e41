import { formatRelativeTimeVerbose } from '@/core/dates'
import type { ReplyOf } from '@/core/protocol'
import type { CaseForm } from '@/core/protocol/cases'
import type { ChatGroupsQuery } from '@/core/protocol/messages'
import type { CaseRecord } from '@/core/records/cases'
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

/** So long a case counts as just sent (ms). */
const recently = 15 * 60_000

/** Another tab may have gone on with the same draft, and sent it. */
const isJustSent =
  ({ subject, message, patient_uid, team_uids = [], user_uids = [], user_uid, transient }: CaseForm) =>
  ({ cases, date_created }: CaseThread) =>
    Date.now() - date_created < recently &&
    // A team may write the same to many people.
    !user_uid &&
    !transient &&
    cases.some(
      (one) =>
        one.state === 'OPEN' &&
        (team_uids.includes(one.team_uid!) || user_uids.includes(one.individual_uid!)) &&
        (one.patient_uid || null) === (patient_uid || null) &&
        hasSameWords(one.subject, subject) &&
        (!one.message || !message || hasSameWords(one.message, message)),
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
  /** The conversations of those besides which the user wants another one. */
  const accepted = new Set<string>()

  /** What becomes of a form whose case may be there already; nothing if the user wants another one. */
  async function settle(sent: CaseThread, form: CaseForm): Promise<Created | undefined> {
    if (await wantsAnother(root, sent)) return void accepted.add(sent.group_uid)
    const [{ subject, message }] = sent.cases as [CaseRecord]
    const isSame =
      isMadeOf(form)(sent) && subject === form.subject && (message || '') === (form.message || '')
    // What has been corrected since stays in the form, and the next press asks again.
    return isSame ? answerFor(sent, form) : { error: 'The case was not sent again' }
  }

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
    async send(form) {
      const sent = root.caseThreads.find(
        (thread) => !accepted.has(thread.group_uid) && isJustSent(form)(thread),
      )
      return (sent && (await settle(sent, form))) ?? root.teamCreateCase(form)
    },
    async found(made, form, isCertain) {
      if (isCertain) return answerFor(made, form)
      return isAlike(made, form) ? settle(made, form) : undefined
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
