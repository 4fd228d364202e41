import type { ChatGroup, ChatMember } from '@/core/records/messages'
import type { Root } from '@/core/root'

/** What a conversation tells about itself and its people, as plain text unless it says otherwise. */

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

const allGone = 'No remaining users are in this group'

const firstName = (root: Root, { user_uid }: ChatMember) => root.knownUser(user_uid).first_name

const userTokens = (members: ChatMember[]) =>
  members.map(({ user_uid }) => `{user_uid:${user_uid}}`).join(', ')

export const memberOf = (group: ChatGroup, user_uid?: string) =>
  group.members.find((member) => member.user_uid === user_uid)

export function titleState(root: Root, group: ChatGroup): TitleState {
  if (group.solo)
    return { title: 'Notes', subTitle: 'private', meta: 'Notes', placeholder: 'Jot something down' }

  const label = group.label?.trim() ?? ''
  if (!group._members.length) {
    const title = group._myRemoved ? allGone : 'Only you are in this group'
    return { title, meta: label || 'Group', placeholder: title }
  }
  const names = group._members.map((member) => firstName(root, member)).filter(Boolean)
  const joined = names.join(', ')
  const title = label || (group.multi ? joined : root.knownUser(group._members[0]!.user_uid).fullName)
  return {
    title,
    subTitle: label && label !== joined ? `(${names.length}) ${joined}` : undefined,
    meta: title,
    placeholder: `Start typing...${group.multi ? ' use @ to mention' : ''}`,
  }
}

/** Why nothing can be written, if so. */
export function chatDisabledOverlayMessage(
  root: Root,
  group: ChatGroup & { removed?: boolean },
): string | null {
  const { multi, removed, members, _members, _myRemoved, _locked } = group
  if (multi && !_members.length) return removed || _myRemoved ? allGone : null
  if (multi) return _myRemoved ? 'You have been removed from this chat' : null

  const me = memberOf(group, root.userObj.user_uid)
  const other = _members[0] && root.knownUser(_members[0].user_uid)
  if (other?.deactivated && !me?.locked) return `${other.first_name || 'Other User'} is deactivated`
  if (!_locked) return null
  const others = members.filter((member) => member.locked && member !== me)
  const names = [...(me?.locked ? ['You'] : []), ...others.map((member) => firstName(root, member))]
  return `${names.join(' and ')} ${me?.locked || names.length === 2 ? 'have' : 'has'} locked this chat`
}

/** The invitation that the user has not answered yet, as message text. */
export function needsApproval(root: Root, group: ChatGroup): string | false {
  const me = memberOf(group, root.userObj.user_uid)
  if (!me || me.approved || me.removed || !group._members.length) return false
  return `You have been invited to chat with ${userTokens(group._members)}`
}

/** Who has not answered the user's invitation yet, as message text. */
export function usersToApprove({ _members }: ChatGroup): string | false {
  const invited = _members.filter((member) => !member.approved)
  if (!invited.length) return false
  return `${userTokens(invited)} ${invited.length > 1 ? 'have' : 'has'} not yet accepted the request to chat.`
}

/** The other person of a conversation between two, while they may not see what is written. */
export function awayUser(root: Root, { multi, _members: [member] }: ChatGroup): AwayUser | undefined {
  if (multi || !member) return undefined
  const { first_name: name, deactivated, online, online_status } = root.knownUser(member.user_uid)
  if (deactivated || !name) return undefined
  if (!online) return { name, status: 'Offline', text: 'Offline' }
  const { type = '', text = '' } = online_status ?? {}
  return type === 'AWAY' || type === 'BUSY' ? { name, status: type, text } : undefined
}
