import { toRaw } from 'vue'
import type { ChatGroup } from '@/core/records/messages'
import type { Root } from '@/core/root'

export const allGone = 'No remaining users are in this group'

/**
 * Members are read without tracking, because a group has hundreds of them, and every message replaces them.
 */
const membersOf = (group: ChatGroup) => toRaw(group.members)
export const othersIn = (group: ChatGroup) => toRaw(group._members)

export const memberOf = (group: ChatGroup, user_uid?: string) =>
  membersOf(group).find((member) => member.user_uid === user_uid)

/**
 * Gives the reason why the user cannot write, or null. In a chat with a whole team, a deactivated member does
 * not count.
 */
export function chatDisabledOverlayMessage(
  root: Root,
  group: ChatGroup & { removed?: boolean },
  isWithTeam = false,
): string | null {
  const { multi, removed, _myRemoved, _locked } = group
  const [member] = othersIn(group)
  if (multi && !member) return removed || _myRemoved ? allGone : null
  if (multi) return _myRemoved ? 'You have been removed from this chat' : null

  const me = memberOf(group, root.userObj.user_uid)
  const other = member && root.knownUser(member.user_uid)
  if (!isWithTeam && other?.deactivated && !me?.locked)
    return `${other.first_name || 'Other User'} is deactivated`
  if (!_locked) return null
  const others = membersOf(group).filter(({ locked, user_uid }) => locked && user_uid !== me?.user_uid)
  const names = [
    ...(me?.locked ? ['You'] : []),
    ...others.map(({ user_uid }) => root.knownUser(user_uid).first_name),
  ]
  return `${names.join(' and ')} ${me?.locked || names.length === 2 ? 'have' : 'has'} locked this chat`
}
