import { computed } from 'vue'
import type { ChatGroup, ChatMember } from '@/core/records/messages'
import type { KnownUser } from '@/core/records/people'
import type { Root } from '@/core/root'
import { allGone, memberOf, othersIn } from '@/threads/members'

/** The texts that head a conversation, as plain text. */

export interface TitleState {
  title: string
  subTitle?: string
  /** The title of the window. */
  meta: string
  placeholder: string
}

export interface AwayUser {
  name: string
  status: string
  text: string
}

const userTokens = (members: ChatMember[]) =>
  members.map(({ user_uid }) => `{user_uid:${user_uid}}`).join(', ')

/** Gives the other members. The list changes only when members come or go. */
export function useOthers(root: Root, group: () => ChatGroup) {
  const uids = computed(() =>
    othersIn(group())
      .map((member) => member.user_uid)
      .join(),
  )
  return computed(() => (uids.value ? uids.value.split(',').map((uid) => root.knownUser(uid)) : []))
}

export function titleState(group: ChatGroup, others: KnownUser[]): TitleState {
  if (group.solo)
    return { title: 'Notes', subTitle: 'private', meta: 'Notes', placeholder: 'Jot something down' }

  const label = group.label?.trim() ?? ''
  if (!others.length) {
    const title = group._myRemoved ? allGone : 'Only you are in this group'
    return { title, meta: label || 'Group', placeholder: title }
  }
  const names = others.flatMap((user) => user.first_name || [])
  const joined = names.join(', ')
  const title = label || (group.multi ? joined : others[0]!.fullName)
  return {
    title,
    subTitle: label && label !== joined ? `(${names.length}) ${joined}` : undefined,
    meta: title,
    placeholder: `Start typing...${group.multi ? ' use @ to mention' : ''}`,
  }
}

/** Gives the invitation that the user has not answered yet, as message text. */
export function needsApproval(root: Root, group: ChatGroup): string | false {
  const me = memberOf(group, root.userObj.user_uid)
  const others = othersIn(group)
  if (!me || me.approved || me.removed || !others.length) return false
  return `You have been invited to chat with ${userTokens(others)}`
}

/** Tells which members have not accepted their invitation yet, as message text. */
export function usersToApprove(group: ChatGroup): string | false {
  const invited = othersIn(group).filter((member) => !member.approved)
  if (!invited.length) return false
  return `${userTokens(invited)} ${invited.length > 1 ? 'have' : 'has'} not yet accepted the request to chat.`
}

/** Gives the other person of a conversation of two if they are offline, away or busy. */
export function awayUser({ multi }: ChatGroup, [other]: KnownUser[]): AwayUser | undefined {
  if (multi || !other) return undefined
  const { first_name: name, deactivated, online, online_status } = other
  if (deactivated || !name) return undefined
  if (!online) return { name, status: 'Offline', text: 'Offline' }
  const { type = '', text = '' } = online_status ?? {}
  return type === 'AWAY' || type === 'BUSY' ? { name, status: type, text } : undefined
}
