import { urlFromStr } from '@/core/guest-hosts'
import { latestTime, once } from '@/core/once'
import type { ReplyOf } from '@/core/protocol'
import type { CaseForm } from '@/core/protocol/cases'
import type { CaseThread } from '@/core/store/chat-lists'
import { answerFor, ownCasesSince } from '@/threads/own-cases'
import type { GuestRoot } from '../root'

/** Gives the origin of the outermost page, because a clinic's site may embed this one. */
export function caseOrigin(): string {
  if (window.self === window.top) return window.location.origin
  const { ancestorOrigins } = window.location
  return ancestorOrigins?.[ancestorOrigins.length - 1] ?? urlFromStr(document.referrer).origin ?? ''
}

export const startingChat = once<CaseForm, number, CaseThread>({
  kind: 'guest-chat',
  mark: latestTime,
  async find(root, { team_uids }, since) {
    const { data, error } = await ownCasesSince(root, since)
    const isIt = ({ original_guest_case_key }: CaseThread) =>
      original_guest_case_key?.startsWith(`${team_uids![0]}:`)
    return { error, made: data?.find(isIt) }
  },
  missing: (_, _form, made) => (made ? undefined : 'Your chat was not sent.'),
})

/** Starts a chat. A repeated attempt does not start a second one. */
export const createGuestCase = (root: GuestRoot, form: CaseForm) =>
  startingChat.send(root, form, async (made): Promise<ReplyOf<'team-create-case'>> =>
    made ? answerFor(made) : root.teamCreateCase(form),
  )
