import { formatRelativeTimeVerbose } from '@/core/dates'
import type { ReplyOf } from '@/core/protocol'
import type { CaseForm } from '@/core/protocol/cases'
import type { MainRoot } from '@/core/root'
import { latestTime, sendOnce } from '@/core/send-once'
import { isLostReply } from '@/core/socket/messages'
import type { CaseThread } from '@/core/store/chat-lists'
import { processHtmlTags } from '@/core/text'
import { sendingCase } from './case-errands'
import { isAlike, isJustSent, isMadeOf } from './case-likeness'
import { ownCases, ownCasesSince } from './own-cases'

type Created = ReplyOf<'team-create-case'>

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
 * Sends a case once. After a lost answer, the case that was made of the same form is the answer; where the form or
 * the page is another one by now, and where another tab has just sent the same, the user is asked.
 */
export function useCaseCreation(root: MainRoot) {
  /** The conversations of those besides which the user wants another one. */
  const accepted = new Set<string>()

  /** Gives nothing if the user wants another one. */
  async function settle(sent: CaseThread, form: CaseForm): Promise<Created | undefined> {
    if (await wantsAnother(root, sent)) return void accepted.add(sent.group_uid)
    const { subject, message } = sent.cases[0]!
    const isSame =
      isMadeOf(form)(sent) && subject === form.subject && (message || '') === (form.message || '')
    // What has been corrected since stays in the form, and the next press asks again.
    return isSame ? answerFor(sent, form) : { error: 'The case was not sent again' }
  }

  const send = sendOnce<CaseForm, Created, number, CaseThread>(root, 'case', {
    keptAs: 'caseWithoutAnswer',
    async mark() {
      // What another tab has just sent has to be known, too.
      await root.getMyCaseGroups(ownCases)
      return latestTime(root)
    },
    async search(since, form) {
      const { data, error } = await ownCasesSince(root, since)
      return { error, made: data?.find(isMadeOf(form)) }
    },
    async found(made, form, isCertain) {
      if (isCertain) return answerFor(made, form)
      return isAlike(made, form) ? settle(made, form) : undefined
    },
    async send(form) {
      const sent = root.caseThreads.find(
        (thread) => !accepted.has(thread.group_uid) && isJustSent(form)(thread),
      )
      return (sent && (await settle(sent, form))) ?? root.teamCreateCase(form)
    },
  })

  return async (form: CaseForm): Promise<Created> => {
    const reply = await sendingCase.during(root, form, () => send(form))
    // Whoever has left the form meanwhile must know what this is about.
    if (isLostReply(reply)) return { error: 'The connection was lost, please send the case again.' }
    const isThere = !!reply.data?.[0]?.case_id
    if (!isThere && !reply.error) return { error: 'Ooops... unable to create case, please try later.' }
    return reply
  }
}
