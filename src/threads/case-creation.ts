import { formatRelativeTimeVerbose } from '@/core/dates'
import { stayAt } from '@/core/per-root'
import { persist } from '@/core/persist'
import { insist } from '@/core/persevere'
import type { ReplyOf } from '@/core/protocol'
import type { CaseForm } from '@/core/protocol/cases'
import type { ChatGroupsQuery } from '@/core/protocol/messages'
import type { CaseRecord } from '@/core/records/cases'
import type { MainRoot } from '@/core/root'
import { sendOnce } from '@/core/send-once'
import { isLostReply, patience } from '@/core/socket/messages'
import type { CaseThread } from '@/core/store/chat-lists'
import { hasSameWords, processHtmlTags, wordsOf } from '@/core/text'
import { wait } from '@/core/wait'
import { keptAs, unsentCase } from './unsent-case'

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

/** The longest that the server takes to make a case (ms). */
const answerTime = 10_000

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

/** What the server has made of a form since the newest case that was there before. */
async function findCase(root: MainRoot, newest: number, form: CaseForm) {
  const { error, hasMore, lastLoaded } = await root.getMyCaseGroups(ownOnes, { forceFetch: true })
  const since = root.caseThreads.filter(({ date_created }) => date_created > newest)
  // Conversations come newest message first.
  const isCertain = !hasMore || (lastLoaded.last_message_timestamp ?? 0) <= newest
  return { error, made: since.find(isMadeOf(form)), isCertain }
}

/**
 * Somebody has sent a case and put the phone away, and the page ended before the line was back: nothing else would
 * tell them that nobody has got it.
 */
export async function tellOfUnsentCase(root: MainRoot): Promise<void> {
  const isHere = stayAt(root)
  const lost = unsentCase()
  if (!lost) return
  const isWaiting = () => isHere() && unsentCase()?.at === lost.at
  // Until then another tab may still send it.
  await wait(lost.at + patience + answerTime - Date.now())
  await insist(async () => {
    const { made, error, isCertain } = await findCase(root, lost.mark ?? Infinity, lost.form)
    if (error) return false
    if (made || !isCertain || !isWaiting()) return true
    persist.user.removeItem(keptAs)
    const subject = processHtmlTags(lost.form.subject ?? '')
    root.$toaster.error(`Your case <b>${subject}</b> was not sent.`, { duration: null, keepAlive: true })
    return true
  }, isWaiting)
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
    keptAs,
    async mark() {
      // The newest of the older ones has to be known.
      await root.getMyCaseGroups(ownOnes)
      return newestOf(root)
    },
    search: (newest, form) => findCase(root, newest, form),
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
