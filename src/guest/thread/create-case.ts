import { urlFromStr } from '@/core/guest-hosts'
import type { ReplyOf } from '@/core/protocol'
import type { CaseForm } from '@/core/protocol/cases'
import { latestTime, sendOnce } from '@/core/send-once'
import { isLostReply } from '@/core/socket/messages'
import type { CaseThread } from '@/core/store/chat-lists'
import { processHtmlTags } from '@/core/text'
import { wait } from '@/core/wait'
import type { Stay } from '@/shared/forms/stay'
import { ownCasesSince } from '@/threads/own-cases'
import type { GuestRoot } from '../root'

/** Where the guest came from: the page of a clinic may hold this one in a frame. */
export function caseOrigin(): string {
  if (window.self === window.top) return window.location.origin
  const { ancestorOrigins } = window.location
  return ancestorOrigins?.[ancestorOrigins.length - 1] ?? urlFromStr(document.referrer).origin ?? ''
}

const pause = 1000

function wantsAnother(root: GuestRoot, { cases }: CaseThread): Promise<boolean> {
  const question = `You have started a chat about <b>${processHtmlTags(cases[0]?.subject ?? '')}</b>.`
  const buttons = { yesText: 'Start Another', noText: 'Open It' }
  return root.$prompt.yesNo('Start another chat?', question, buttons).answer
}

/** Starts a chat, once. After a lost answer it goes on by itself: guests don't know whether to press again. */
export async function createGuestCase(root: GuestRoot, step: Stay['step'], form: CaseForm) {
  const create = sendOnce<CaseForm, ReplyOf<'team-create-case'>, number, CaseThread>(root, 'chat', {
    mark: () => latestTime(root),
    async search(since, { team_uids }) {
      const { data, error } = await ownCasesSince(root, since)
      const isIt = ({ original_guest_case_key }: CaseThread) =>
        original_guest_case_key?.startsWith(`${team_uids![0]}:`)
      return { error, made: data?.find(isIt) }
    },
    send: (sent) => root.teamCreateCase(sent),
    found: async (made, _, isCertain) =>
      isCertain || !(await wantsAnother(root, made)) ? { data: [{ group_uid: made.group_uid }] } : undefined,
    keptAs: 'chatWithoutAnswer',
  })
  let reply = await step(create(form))
  for (let tries = 5; tries && isLostReply(reply); tries--) {
    while (!root.wsConnected) await step(wait(pause))
    reply = await step(create(form))
  }
  return reply
}
