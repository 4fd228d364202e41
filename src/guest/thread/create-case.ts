import { urlFromStr } from '@/core/guest-hosts'
import type { CaseForm } from '@/core/protocol/cases'
import type { ChatGroupsQuery } from '@/core/protocol/messages'
import { isLostReply } from '@/core/socket/messages'
import { wait } from '@/core/wait'
import type { GuestRoot } from '../root'

/** Where the guest came from: the page of a clinic may hold this one in a frame. */
export function caseOrigin(): string {
  if (window.self === window.top) return window.location.origin
  const { ancestorOrigins } = window.location
  return ancestorOrigins?.[ancestorOrigins.length - 1] ?? urlFromStr(document.referrer).origin ?? ''
}

const pause = 1000
const openOnes: ChatGroupsQuery = { filters: { state: ['OPEN'] } }

/** The user's open chats, as soon as the server tells them. Nothing once somebody else is signed in. */
async function openChats(root: GuestRoot) {
  const { token } = root.userObj
  while (root.userObj.token === token) {
    const { error } = root.wsConnected
      ? await root.getMyCaseGroups(openOnes, { forceFetch: true })
      : { error: 'offline' }
    if (!error) return root.allCaseThreads
    await wait(pause)
  }
  return []
}

/**
 * Starts a chat. When the answer is lost, the chat may have been made all the same: the team must not
 * get it twice, so it is looked for before the guest can send it again.
 */
export async function createGuestCase(root: GuestRoot, form: CaseForm) {
  // On a slow line the older ones may still be on their way: none of them is the new one.
  await root.getMyCaseGroups(openOnes)
  const known = new Set(root.allCaseThreads.map(({ group_uid }) => group_uid))
  const reply = await root.teamCreateCase(form)
  if (!isLostReply(reply)) return reply
  const made = (await openChats(root)).find(
    ({ group_uid, creator_uid, original_guest_case_key }) =>
      !known.has(group_uid) &&
      creator_uid === root.userObj.user_uid &&
      original_guest_case_key?.startsWith(`${form.team_uids![0]}:`),
  )
  return made ? { data: [{ group_uid: made.group_uid }] } : reply
}
