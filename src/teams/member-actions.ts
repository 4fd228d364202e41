import type { KnownTeam, TeamMember } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import type { Role } from '@/shared/people/change-role'
import { requestChangeRole } from '@/shared/people/change-role'
import { removeTeamMember, useLeaving } from './leave'
import { adminsOf } from './membership'

/** What an admin does about the people of a team. What the server refuses is shown. */
export function useTeamMemberActions(teamObj: () => KnownTeam) {
  const root = useRoot<MainRoot>()
  const { requestLeaveTeam } = useLeaving()

  const isMeAndAdmin = ({ user_uid, level }: TeamMember) =>
    user_uid === root.userObj.user_uid && level === 'ADMIN'
  const nameOf = ({ user_uid }: TeamMember) => processHtmlTags(root.knownUser(user_uid).fullName)

  const acceptTeamMember = async ({ user_uid }: TeamMember) =>
    root.succeeded(await root.teamRequestJoinAccept(teamObj().team_uid, user_uid))

  function requestRemoveTeamMember(member: TeamMember) {
    const team = teamObj()
    if (isMeAndAdmin(member)) return requestLeaveTeam(team)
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

  function requestChangeTeamMemberRole(member: TeamMember, role: Role) {
    const team = teamObj()
    requestChangeRole(root, {
      member,
      role,
      what: 'team',
      admins: adminsOf(team).length,
      async change() {
        const { team_uid } = team
        root.succeeded(await root.teamChangeLevel({ team_uid, user_uid: member.user_uid, level: role }))
      },
    })
  }

  /** The organisation's own admin leads its first teams, whoever else does. */
  function isDefaultTeamAdmin({ user_uid, level }: TeamMember) {
    const { org_uid, team_uid } = teamObj()
    const org = org_uid ? root.knownOrg(org_uid) : undefined
    const isDefaultTeam = !!org?.org_default_teams.some((team) => team.team_uid === team_uid)
    return isDefaultTeam && level === 'ADMIN' && user_uid === org?.org_default_admin
  }

  return {
    isDefaultTeamAdmin,
    acceptTeamMember,
    removeTeamMember: (member: TeamMember) => removeTeamMember(root, teamObj(), member.user_uid),
    requestRemoveTeamMember,
    requestUninvite,
    requestChangeTeamMemberRole,
  }
}
