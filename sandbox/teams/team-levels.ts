/*
 * Changes who belongs to a team and at what level, and deletes or restores teams.
 * `changeTeamLevel` decides whether the asker may do it, and all its checks come before the first
 * write, so a refusal leaves nothing half done. `setTeamLevels` checks no rights: it changes the
 * members, frees claims, writes the log and pushes the result. It hands over to `setTeamDeleted`
 * when nobody is left.
 */
import type { Envelope } from '../../src/core/protocol'
import type { TeamLevelChange } from '../../src/core/protocol/teams'
import type { KnownTeam, TeamLevel } from '../../src/core/records/teams'
import { caseFor, casePeople, freeClaims } from '../cases/case-records'
import { postTeamMessage } from '../messages/message-records'
import { isAdmin, isColleague, notApproved, pushOrg } from '../orgs/org-records'
import { userToken } from '../account/people'
import { levelIn, pushTeam, teamCases, teamFor, teamMembers } from './team-records'
import { pushUnreads } from '../unreads'
import type { World } from '../world'

/**
 * `without` leaves one user out, to ask whether another admin would remain. By default inactive
 * admins count too.
 */
const hasAdmin = (team: KnownTeam, levels = ['ADMIN', 'ADMIN_INACTIVE'], without?: string) =>
  team.members.some((member) => levels.includes(member.level) && member.user_uid !== without)

/**
 * Gives the level that users get who ask for `wanted` themselves, or nothing if that is not for them to
 * decide.
 */
function ownLevel(world: World, team: KnownTeam, uid: string, wanted: TeamLevel): TeamLevel | undefined {
  const now = levelIn(team, uid)
  // Open to everybody, so it also serves to decline an invitation or withdraw a request.
  if (wanted === 'REMOVED') return wanted
  if (wanted === 'PENDING_REQUEST') {
    const org = world.orgs.get(team.org_uid ?? '')
    if (now) return undefined
    // The order matters: an admin of the organisation takes over a team without admins, before the
    // weaker rule for colleagues could make them a mere member. Others wait for approval, or are
    // refused if the team is by invitation only.
    if (org && isAdmin(org, uid) && !hasAdmin(team)) return 'ADMIN'
    if (org && isColleague(org, uid) && team.approve_org_members) return 'MEMBER'
    return team.invite_only ? undefined : wanted
  }
  // An invitation can only be accepted as a plain member, whatever else is asked for.
  if (now === 'PENDING_INVITE') return wanted === 'MEMBER' ? wanted : undefined
  // Admins, even inactive ones, may choose any level here. Members may only move between MEMBER
  // and MEMBER_INACTIVE, so going from MEMBER to ADMIN is refused.
  const isAllowed = now?.startsWith('ADMIN') || (now?.startsWith('MEMBER') && wanted.startsWith('MEMBER'))
  return isAllowed ? wanted : undefined
}

function describe(before: TeamLevel | undefined, level: TeamLevel, isOwnDoing: boolean): string | undefined {
  if (level === 'REMOVED') return isOwnDoing ? 'left the team' : 'was removed from the team'
  if (level === 'PENDING_REQUEST') return 'asked to join the team'
  if (level === 'PENDING_INVITE') return 'was invited to the team'
  if (level.endsWith('_INACTIVE')) return 'is now inactive'
  // Comes before the comparison of levels, so MEMBER_INACTIVE to ADMIN reads "is active again".
  // From PENDING_INVITE to MEMBER falls through to "joined the team".
  if (before?.endsWith('_INACTIVE')) return 'is active again'
  if (before === 'ADMIN' || before === 'MEMBER')
    return `is now ${level === 'ADMIN' ? 'an admin' : 'a member'}`
  return 'joined the team'
}

/** Changes the level of users in a team, if the asker may. Without `user_uids`, that of the asker. */
export function changeTeamLevel(world: World, change: TeamLevelChange, asker: string): Envelope {
  const { team_uid, user_uids = [asker], level } = change
  const team = world.teams.get(team_uid)
  if (!team || team.deleted) return { error: 'Team not found' }

  // Askers are judged by `ownLevel` for themselves; to change others they must be an active ADMIN.
  const given = user_uids.map((uid) =>
    uid === asker ? ownLevel(world, team, uid, level) : levelIn(team, asker) === 'ADMIN' ? level : undefined,
  )
  // One refused user rejects the change for all of them.
  if (given.includes(undefined)) return { error: 'Only admins of the team can do this' }
  const org = world.orgs.get(team.org_uid ?? '')
  if (level === 'PENDING_INVITE' && org && !org.record.approved) return notApproved

  const others = teamMembers(world, team_uid).filter((uid) => uid !== asker)
  const isGivingUp =
    user_uids.includes(asker) && levelIn(team, asker)?.startsWith('ADMIN') && level !== 'ADMIN'
  // Going inactive requires another active admin, while for leaving or stepping down an inactive
  // one is enough.
  const admins = level === 'ADMIN_INACTIVE' ? ['ADMIN'] : ['ADMIN', 'ADMIN_INACTIVE']
  // The last person may leave without a successor, but may not stay on as a plain member.
  if (isGivingUp && (others.length || level !== 'REMOVED') && !hasAdmin(team, admins, asker))
    return { error: 'Make sure there is at least one other admin in the team' }
  if (isGivingUp && !others.length && teamFor(world, team, asker).guest_case_counts?.OPEN)
    return { error: 'This is a guest team and has active cases' }

  // Passes on `given` and not `level`, because a request to join may have been turned into MEMBER
  // or ADMIN.
  setTeamLevels(
    world,
    team,
    user_uids.map((uid, index) => [uid, given[index]!]),
    asker,
  )
  return {}
}

/** Sets the levels of users in a team, and does everything that follows from that. */
export function setTeamLevels(
  world: World,
  team: KnownTeam,
  levels: [uid: string, level: TeamLevel][],
  by: string,
): void {
  const { team_uid } = team
  const people = levels.map(([uid]) => uid)
  for (const [uid, wanted] of levels) {
    // Read before the change, since the log describes the step from the old level to the new.
    const before = levelIn(team, uid)
    team.members = team.members.filter((member) => wanted !== 'REMOVED' || member.user_uid !== uid)
    const member = team.members.find((known) => known.user_uid === uid)
    // Somebody new starts with the team's last message as read, so older messages do not count as
    // unread.
    if (member) member.level = wanted
    else if (wanted !== 'REMOVED')
      team.members.push({ user_uid: uid, level: wanted, last_read: team.last_msg_id ?? 0, mute: false })
    if (wanted === 'REMOVED' || wanted.endsWith('_INACTIVE')) freeClaims(world, team_uid, uid)
    postTeamMessage(world, team_uid, by, {
      type: wanted === 'PENDING_REQUEST' ? 'TEAM_PENDING_JOIN' : 'TEAM_LOG',
      logs: [`${userToken(uid)} ${describe(before, wanted, uid === by)}`],
    })
  }
  // Invited and waiting users are members here too, so a team with one open invitation lives on.
  if (!team.members.length) setTeamDeleted(world, team, true)

  // Removed users are no longer in `team.members`, so they are passed separately to hear of the
  // change.
  pushTeam(world, team, people)
  pushOrg(world, team.org_uid)
  pushUnreads(world, [...teamMembers(world, team_uid), ...people])
}

/** Deletes or restores a team with its cases. Claims end when the team is deleted. */
export function setTeamDeleted(world: World, team: KnownTeam, deleted: boolean): void {
  if (deleted) for (const uid of teamMembers(world, team.team_uid)) freeClaims(world, team.team_uid, uid)
  const cases = teamCases(world, team.team_uid)
  // Collected before the flag changes and again after it, so both those who lose a case and those
  // who regain it are told.
  const readers = cases.map((one) => casePeople(world, one.group_uid))
  team.deleted = deleted
  cases.forEach((one, index) => {
    const people = [...readers[index]!, ...casePeople(world, one.group_uid)]
    world.push(people, 'case-push', caseFor(world, one))
  })
  pushUnreads(world, [...teamMembers(world, team.team_uid), ...readers.flat()])
}
