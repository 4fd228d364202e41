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

/** A case that left and may have arrived, and which of the user's cases are others. */
interface Attempt {
  at: number
  others: string[]
}

const storedAs = 'caseWithoutAnswer'
/** The clocks of server and device may differ by this much. */
const drift = 10 * 60_000

const ownOnes: ChatGroupsQuery = { filters: { state: ['OPEN'], createdByUser: true } }

const recentOnes = (root: MainRoot, since: number) =>
  root.caseThreads.filter(({ date_created }) => date_created > since - drift)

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
  return new Promise((answer) => {
    root.$prompt
      .yesNo('Send this case again?', `You sent <b>${subject}</b> to <b>${recipients}</b>: ${time}.`, {
        yesText: 'Send Again',
        noText: 'Cancel',
      })
      .yes(() => answer(true))
      .no(() => answer(false))
  })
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
  let attempt = store.getItem<Attempt>(storedAs)
  /** Of this form, and with all the others known. */
  let isCertain = false

  function keep(now: Attempt | null) {
    attempt = now
    store.setItem(storedAs, now)
  }

  return async (form: CaseForm): Promise<Created> => {
    const { error } = await root.getMyCaseGroups(ownOnes, { forceFetch: !!attempt })
    if (attempt) {
      if (error) return { error }
      const { at, others } = attempt
      const alike = recentOnes(root, at)
        .filter(({ group_uid }) => !others.includes(group_uid))
        .filter(hasSameSubject(form))
      const made = isCertain && alike.find(isSame(form))
      if (made) {
        keep(null)
        return answerFor(made, form)
      }
      if (alike[0] && !(await wantsAnother(root, alike[0]))) return { error: 'The case was not sent again' }
    }
    const at = Date.now()
    keep({ at, others: recentOnes(root, at).map(({ group_uid }) => group_uid) })
    isCertain = !error
    const reply = await root.teamCreateCase(form)
    const isThere = !!reply.data?.[0]?.case_id
    if (isThere || (reply.error && !isLostReply(reply))) keep(null)
    return isThere || reply.error ? reply : { error: 'Ooops... unable to create case, please try later.' }
  }
}
