import type { KnownTeam, TeamMember } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import type { Outcome } from '@/shared/forms/submit'
import type { Role } from '@/shared/people/change-role'
import { requestChangeRole } from '@/shared/people/change-role'
import { whilePlaceStays } from '@/shared/people/place-question'
import { useTeamLeaving } from './leave'
import { adminsOf } from './membership'

/** The actions of an admin on the members of a team. The caller shows the errors. */
export function useTeamMemberActions(teamObj: () => KnownTeam) {
  const root = useRoot<MainRoot>()
  const { requestLeaveTeam } = useTeamLeaving()

  const isMeAndAdmin = ({ user_uid, level }: TeamMember) =>
    user_uid === root.userObj.user_uid && level === 'ADMIN'
  const nameOf = ({ user_uid }: TeamMember) => processHtmlTags(root.knownUser(user_uid).fullName)

  const acceptTeamMember = ({ user_uid }: TeamMember) =>
    root.teamRequestJoinAccept(teamObj().team_uid, user_uid)
  const removeTeamMember = ({ user_uid }: TeamMember) => root.teamRemoveMember(teamObj().team_uid, user_uid)

  async function askToRemove(member: TeamMember, title: string, text: string): Promise<Outcome> {
    const { team_uid } = teamObj()
    const options = whilePlaceStays(root, member, () => root.knownTeam(team_uid).members)
    const { answer } = root.$prompt.yesNo(title, text, { destructive: true, ...options })
    return (await answer) && root.teamRemoveMember(team_uid, member.user_uid)
  }

  function requestRemoveTeamMember(member: TeamMember): Promise<Outcome> {
    if (isMeAndAdmin(member)) return requestLeaveTeam(teamObj())
    const name = nameOf(member)
    return askToRemove(member, `Remove ${name}?`, `Are you sure you want to remove <strong>${name}</strong>?`)
  }

  const requestUninvite = (member: TeamMember) =>
    askToRemove(member, 'Uninvite?', `Are you sure you want to uninvite <strong>${nameOf(member)}</strong>`)

  function requestChangeTeamMemberRole(member: TeamMember, role: Role) {
    const { team_uid } = teamObj()
    const people = () => root.knownTeam(team_uid).members
    return requestChangeRole(root, {
      member,
      role,
      what: 'team',
      people,
      admins: adminsOf(teamObj()).length,
      change: () => root.teamChangeLevel({ team_uid, user_uid: member.user_uid, level: role }),
    })
  }

  /** Whether the member is the organisation's default admin in a default team, and has to stay. */
  function isDefaultTeamAdmin({ user_uid, level }: TeamMember) {
    const { org_uid, team_uid } = teamObj()
    const org = org_uid ? root.knownOrg(org_uid) : undefined
    const isDefaultTeam = !!org?.org_default_teams.some((team) => team.team_uid === team_uid)
    return isDefaultTeam && level === 'ADMIN' && user_uid === org?.org_default_admin
  }

  return {
    isDefaultTeamAdmin,
    acceptTeamMember,
    removeTeamMember,
    requestRemoveTeamMember,
    requestUninvite,
    requestChangeTeamMemberRole,
  }
}
