import type { Root } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import { levelLabel } from './level-label'
import { warning } from '../dialogs/prompt-markup'

export type Role = 'ADMIN' | 'MEMBER'

interface RoleChange {
  member: { user_uid: string; level: string }
  role: Role
  /** What they have the role in: "team", "organisation". */
  what: string
  /** How many run it now. */
  admins: number
  change(): unknown
}

/** Asks before somebody comes to run a team or an organisation, or no longer does. One admin has to remain. */
export function requestChangeRole(root: Root, { member, role, what, admins, change }: RoleChange): void {
  if (member.level === role) return
  const label = levelLabel(role)
  const isMe = member.user_uid === root.userObj.user_uid
  const isSteppingDown = isMe && member.level === 'ADMIN'
  if (isSteppingDown && admins === 1) {
    root.$prompt.ok(
      'Please add another Admin',
      '<strong>Unable to change role</strong><br>You need to make sure there is at least one other Admin to be able to change your role to Member',
    )
    return
  }
  const whose = isMe ? 'your' : `${processHtmlTags(root.knownUser(member.user_uid).fullName)}'s`
  const question = `Are you sure you want to change <strong>${whose}</strong> role to <strong>${label}</strong>?`
  const loss = isSteppingDown ? `<br>${warning(`You will no longer be able to manage the ${what}`)}` : ''
  root.$prompt.yesNo(`Change role to ${label}?`, question + loss).yes(change)
}
