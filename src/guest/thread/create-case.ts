import { urlFromStr } from '@/core/guest-hosts'
import { latestTime, once } from '@/core/once'
import type { ReplyOf } from '@/core/protocol'
import type { CaseForm } from '@/core/protocol/cases'
import { isLostReply } from '@/core/socket/messages'
import type { CaseThread } from '@/core/store/chat-lists'
import { wait } from '@/core/wait'
import type { Stay } from '@/shared/forms/stay'
import { answerFor, ownCasesSince } from '@/threads/own-cases'
import type { GuestRoot } from '../root'

/** Where the guest came from: the page of a clinic may hold this one in a frame. */
export function caseOrigin(): string {
  if (window.self === window.top) return window.location.origin
  const { ancestorOrigins } = window.location
  return ancestorOrigins?.[ancestorOrigins.length - 1] ?? urlFromStr(document.referrer).origin ?? ''
}

const pause = 1000

const startingChat = once<CaseForm, number, CaseThread>({
  kind: 'guest-chat',
  mark: latestTime,
  async find(root, { team_uids }, since) {
    const { data, error } = await ownCasesSince(root, since)
    const isIt = ({ original_guest_case_key }: CaseThread) =>
      original_guest_case_key?.startsWith(`${team_uids![0]}:`)
    return { error, made: data?.find(isIt) }
  },
  names(root, { group_uid, cases }, { team_uids: [team_uid] = [], category_uid, subject }) {
    const { case_categories } = root.knownTeam(team_uid!)
    const category = case_categories.find((one) => one.category_uid === category_uid)?.category
    return {
      there: cases[0]?.subject ?? '',
      path: `/chat/${team_uid}/${group_uid}`,
      wanted: subject ?? category ?? '',
    }
  },
})

/** Starts a chat, once. After a lost answer it goes on by itself: guests don't know whether to press again. */
export async function createGuestCase(root: GuestRoot, writing: string, step: Stay['step'], form: CaseForm) {
  const create = () =>
    startingChat.send(root, writing, form, async (made): Promise<ReplyOf<'team-create-case'>> =>
      made ? answerFor(made) : root.teamCreateCase(form),
    )
  let reply = await step(create())
  for (let tries = 5; tries && isLostReply(reply); tries--) {
    while (!root.wsConnected) await step(wait(pause))
    reply = await step(create())
  }
  return reply
}
