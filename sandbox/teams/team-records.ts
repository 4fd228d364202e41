import type { TeamRecord } from '../../src/core/protocol/teams'
import type { CaseLabel } from '../../src/core/records/cases'
import type { KnownTeam, TeamLevel, TeamMember } from '../../src/core/records/teams'
import { KnownTeams, takesPart } from '../../src/core/records/teams'
import type { SandboxCase } from '../cases/case-records'
import { isColleague } from '../orgs/org-records'
import { personUid } from '../account/people'
import type { World } from '../world'

/** Gives a new team without the fields that only the client has. */
export function newTeam(record: Partial<KnownTeam> & { team_uid: string }): KnownTeam {
  const {
    cases: _cases,
    notifications: _notifications,
    _loadState,
    _myLastRead,
    myLevel: _myLevel,
    myActive: _myActive,
    myMute: _myMute,
    ...team
  } = KnownTeams([]).upsert(record)
  return team as KnownTeam
}

export const newMember = (firstName: string, level: TeamLevel): TeamMember => ({
  user_uid: personUid(firstName),
  level,
  last_read: 0,
  mute: false,
})

export const levelIn = (team: KnownTeam | undefined, uid: string): TeamLevel | undefined =>
  team?.members.find((member) => member.user_uid === uid && member.level !== 'REMOVED')?.level

/** Gives everybody who takes part in the team now. */
export const teamMembers = (world: World, team_uid: string): string[] =>
  (world.teams.get(team_uid)?.members ?? [])
    .filter((member) => takesPart(member.level))
    .map((member) => member.user_uid)

export const isTeamMember = (world: World, team_uid: string, uid: string): boolean =>
  takesPart(levelIn(world.teams.get(team_uid), uid))

/** Whether the user belongs to the team or to its organisation. */
function isInside(world: World, team: KnownTeam, uid: string): boolean {
  const org = world.orgs.get(team.org_uid ?? '')
  return !!levelIn(team, uid) || (!!org && isColleague(org, uid))
}

/**
 * Whether the user can find the team. Hidden teams are visible to their own members and organisation only.
 */
export const mayFindTeam = (world: World, team: KnownTeam, uid: string): boolean =>
  !team.deleted && !team.individual_uid && (team.public || isInside(world, team, uid))

/** Gives the cases of a team, also if the team is deleted. */
export const teamCases = (world: World, team_uid: string): SandboxCase[] =>
  [...world.cases.values()].filter((one) => one.team_uid === team_uid && !one.deleted)

/** Gives the teams in which this user takes part. */
export const teamsOf = (world: World, uid: string): KnownTeam[] =>
  [...world.teams.values()].filter((team) => !team.deleted && isTeamMember(world, team.team_uid, uid))

/** Gives the labels that a team's cases can have. */
export function labelsOf(world: World, team_uid: string): CaseLabel[] {
  const used = new Set<string>()
  for (const one of world.cases.values())
    if (one.team_uid === team_uid) for (const { label } of one.labels) used.add(label)
  return (world.teamLabels.get(team_uid) ?? []).map((entry) => ({ ...entry, in_use: used.has(entry.label) }))
}

const guestPage = 'http://localhost:6011/chat/'

/** Gives the address where guests or patients write to the team. */
function guestLink({ team_uid, allow_guest_cases, allow_patient_cases }: KnownTeam): string | null {
  if (!allow_guest_cases && !allow_patient_cases) return null
  return `${guestPage}${team_uid}/${allow_patient_cases ? 'patient' : 'new'}`
}

/** Gives the team as this user sees it. Only its own people and organisation see the members. */
export function teamFor(world: World, team: KnownTeam, uid: string): TeamRecord {
  const open = teamCases(world, team.team_uid).filter(({ state }) => state === 'OPEN')
  return {
    ...team,
    members: isInside(world, team, uid) ? team.members.filter((member) => member.level !== 'REMOVED') : [],
    members_count: teamMembers(world, team.team_uid).length,
    open_cases_count: open.length,
    guest_case_counts: { OPEN: open.filter((one) => one.case_type?.startsWith('GUEST')).length },
    guestCreateCaseLink: guestLink(team),
  }
}

/** Pushes a team to its members, to the users in `left` and to the admins of its organisation. */
export function pushTeam(world: World, team: KnownTeam, left: string[] = []): void {
  const people = team.members.filter((member) => member.level !== 'REMOVED').map((member) => member.user_uid)
  const org = world.orgs.get(team.org_uid ?? '')
  const admins = org?.members.filter(({ level }) => level === 'ADMIN').map(({ user_uid }) => user_uid) ?? []
  for (const uid of new Set([...people, ...left, ...admins]))
    world.push([uid], 'team-push', teamFor(world, team, uid))
}
