import type { Root } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import { levelLabel } from './level-label'
import { warning } from '../dialogs/prompt-markup'
import type { Outcome } from '../forms/submit'
import { whilePlaceStays } from './place-question'

export type Role = 'ADMIN' | 'MEMBER'

interface Member {
  user_uid: string
  level: string
}

interface RoleChange {
  member: Member
  role: Role
  /** What they have the role in: "team", "organisation". */
  what: string
  people(): Member[]
  /** Current number of admins. */
  admins: number
  change(): Promise<Outcome>
}

/**
 * Asks the user to confirm a change of role in a team or an organisation. The last admin cannot step down.
 */
export async function requestChangeRole(
  root: Root,
  { member, role, what, people, admins, change }: RoleChange,
): Promise<Outcome> {
  if (member.level === role) return false
  const label = levelLabel(role)
  const isMe = member.user_uid === root.userObj.user_uid
  const isSteppingDown = isMe && member.level === 'ADMIN'
  if (isSteppingDown && admins === 1) {
    root.$prompt.ok(
      'Please add another Admin',
      '<strong>Unable to change role</strong><br>You need to make sure there is at least one other Admin to be able to change your role to Member',
    )
    return false
  }
  const whose = isMe ? 'your' : `${processHtmlTags(root.knownUser(member.user_uid).fullName)}'s`
  const question = `Are you sure you want to change <strong>${whose}</strong> role to <strong>${label}</strong>?`
  const loss = isSteppingDown ? `<br>${warning(`You will no longer be able to manage the ${what}`)}` : ''
  const options = whilePlaceStays(root, member, people)
  return (await root.$prompt.yesNo(`Change role to ${label}?`, question + loss, options).answer) && change()
}
