import type { KnownTeam, TeamMember } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import { warning } from '@/shared/prompt-markup'
import { removeTeamMember, requestLeaveTeam } from './leave'
import { adminsOf } from './membership'

const roles = { ADMIN: 'Admin', MEMBER: 'Member' }

/** What an admin does about the people of a team. What the server refuses is shown. */
export function useTeamMemberActions(teamObj: () => KnownTeam) {
  const root = useRoot<MainRoot>()

  const isMeAndAdmin = ({ user_uid, level }: TeamMember) =>
    user_uid === root.userObj.user_uid && level === 'ADMIN'
  const nameOf = ({ user_uid }: TeamMember) => processHtmlTags(root.knownUser(user_uid).fullName)

  const acceptTeamMember = async ({ user_uid }: TeamMember) =>
    root.succeeded(await root.teamRequestJoinAccept(teamObj().team_uid, user_uid))

  function requestRemoveTeamMember(member: TeamMember) {
    const team = teamObj()
    if (isMeAndAdmin(member)) return requestLeaveTeam(root, team)
    const name = nameOf(member)
    return root.$prompt
      .yesNo(`Remove ${name}?`, `Are you sure you want to remove <strong>${name}</strong>?`)
      .yes(() => removeTeamMember(root, team, member.user_uid))
  }

  function requestUninvite(member: TeamMember) {
    const team = teamObj()
    root.$prompt
      .yesNo('Uninvite?', `Are you sure you want to uninvite <strong>${nameOf(member)}</strong>`)
      .yes(() => removeTeamMember(root, team, member.user_uid))
  }

  function requestChangeTeamMemberRole(member: TeamMember, level: keyof typeof roles) {
    const team = teamObj()
    if (member.level === level) return
    const isSteppingDown = isMeAndAdmin(member)
    if (isSteppingDown && adminsOf(team).length === 1)
      return root.$prompt.ok(
        'Please add another Admin',
        '<strong>Unable to change role</strong><br>You need to make sure there is at least one other Admin to be able to change your role to Member',
      )
    const isMe = member.user_uid === root.userObj.user_uid
    const whose = isMe ? 'your' : `${nameOf(member)}'s`
    const question = `Are you sure you want to change <strong>${whose}</strong> role to <strong>${roles[level]}</strong>?`
    const loss = isSteppingDown ? `<br>${warning('You will no longer be able to manage the team')}` : ''
    return root.$prompt.yesNo(`Change role to ${roles[level]}?`, question + loss).yes(async () => {
      const { team_uid } = team
      root.succeeded(await root.teamChangeLevel({ team_uid, user_uid: member.user_uid, level }))
    })
  }

  return { acceptTeamMember, requestRemoveTeamMember, requestUninvite, requestChangeTeamMemberRole }
}
