import { formatRelativeTimeVerbose } from '@/core/dates'
import { persist } from '@/core/persist'
import type { ReplyOf } from '@/core/protocol'
import type { CaseForm } from '@/core/protocol/cases'
import type { ChatGroupsQuery } from '@/core/protocol/messages'
import type { MainRoot } from '@/core/root'
import { isLostReply } from '@/core/socket/messages'
import type { CaseThread } from '@/core/store/chat-lists'
import { processHtmlTags } from '@/core/text'

type Created = ReplyOf<'team-create-case'>

const storedAs = 'caseWithoutAnswer'
const ownOnes: ChatGroupsQuery = { filters: { state: ['OPEN'], createdByUser: true } }

/** When the newest of the user's own cases was made, by the server's clock. */
const newestOf = ({ caseThreads }: MainRoot) =>
  Math.max(0, ...caseThreads.map(({ date_created }) => date_created))

const hasSameSubject =
  ({ subject }: CaseForm) =>
  ({ cases }: CaseThread) =>
    cases.some((one) => one.subject?.trim() === subject?.trim())

const isSame =
  ({ team_uids = [], ...form }: CaseForm) =>
  ({ cases }: CaseThread) =>
    team_uids.every((uid) => cases.some(({ team_uid }) => team_uid === uid)) &&
    (['message', 'priority', 'patient_uid'] as const).every(
      (field) => (cases[0]![field] || null) === (form[field] || null),
    )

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
 * Sends a case once. Where the answer was lost, or the page was left before it came, the next try looks first
 * whether the case is there. What is not certainly the same is left to the user.
 */
export function useCaseCreation(root: MainRoot) {
  const store = persist.user
  /** A case without an answer is newer than this. */
  let newerThan = store.getItem<number>(storedAs)
  /** It was made of this form, and all older ones were known. */
  let isCertain = false

  function keep(time: number | null) {
    newerThan = time
    store.setItem(storedAs, time)
  }

  return async (form: CaseForm): Promise<Created> => {
    const { error } = await root.getMyCaseGroups(ownOnes, { forceFetch: newerThan !== null })
    if (newerThan !== null) {
      if (error) return { error }
      const since = newerThan
      const alike = root.caseThreads
        .filter(({ date_created }) => date_created > since)
        .filter(hasSameSubject(form))
      const made = isCertain && alike.find(isSame(form))
      if (made) {
        keep(null)
        return answerFor(made, form)
      }
      if (alike[0] && !(await wantsAnother(root, alike[0]))) return { error: 'The case was not sent again' }
    }
    keep(newestOf(root))
    isCertain = !error
    const reply = await root.teamCreateCase(form)
    // Whoever has left the form meanwhile must know what this is about.
    if (isLostReply(reply)) return { error: 'The connection was lost, please send the case again.' }
    const isThere = !!reply.data?.[0]?.case_id
    if (!isThere && !reply.error) return { error: 'Ooops... unable to create case, please try later.' }
    keep(null)
    return reply
  }
}
