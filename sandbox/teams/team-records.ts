import type { TeamRecord } from '../../src/core/protocol/teams'
import type { CaseLabel } from '../../src/core/records/cases'
import type { KnownTeam, TeamLevel, TeamMember } from '../../src/core/records/teams'
import { KnownTeams, takesPart } from '../../src/core/records/teams'
import type { SandboxCase } from '../cases/case-records'
import { isColleague } from '../orgs/org-records'
import { personUid } from '../account/people'
import type { World } from '../world'

/** A team without what only the client knows of it. */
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

/** Whoever takes part in the team now. */
export const teamMembers = (world: World, team_uid: string): string[] =>
  (world.teams.get(team_uid)?.members ?? [])
    .filter((member) => takesPart(member.level))
    .map((member) => member.user_uid)

export const isTeamMember = (world: World, team_uid: string, uid: string): boolean =>
  takesPart(levelIn(world.teams.get(team_uid), uid))

/** Its own people and their colleagues. */
function isInside(world: World, team: KnownTeam, uid: string): boolean {
  const org = world.orgs.get(team.org_uid ?? '')
  return !!levelIn(team, uid) || (!!org && isColleague(org, uid))
}

/** Hidden teams are found from inside only. */
export const mayFindTeam = (world: World, team: KnownTeam, uid: string): boolean =>
  !team.deleted && !team.individual_uid && (team.public || isInside(world, team, uid))

/** Also those that went with a deleted team. */
export const teamCases = (world: World, team_uid: string): SandboxCase[] =>
  [...world.cases.values()].filter((one) => one.team_uid === team_uid && !one.deleted)

/** The teams in which this person takes part. */
export const teamsOf = (world: World, uid: string): KnownTeam[] =>
  [...world.teams.values()].filter((team) => !team.deleted && isTeamMember(world, team.team_uid, uid))

/** The labels that its cases may carry. */
export function labelsOf(world: World, team_uid: string): CaseLabel[] {
  const used = new Set<string>()
  for (const one of world.cases.values())
    if (one.team_uid === team_uid) for (const { label } of one.labels) used.add(label)
  return (world.teamLabels.get(team_uid) ?? []).map((entry) => ({ ...entry, in_use: used.has(entry.label) }))
}

const guestPage = 'http://localhost:6011/chat/'

/** Where guests write to the team; patients and colleagues have doors of their own. */
function guestLink({ team_uid, allow_guest_cases, allow_patient_cases }: KnownTeam): string | null {
  if (!allow_guest_cases && !allow_patient_cases) return null
  return `${guestPage}${team_uid}/${allow_patient_cases ? 'patient' : 'new'}`
}

/** The team as this person sees it: who is in it is told inside only. */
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

/** Tells the people of a team how it stands, those who have just left it, and the admins of its organisation. */
export function pushTeam(world: World, team: KnownTeam, left: string[] = []): void {
  const people = team.members.filter((member) => member.level !== 'REMOVED').map((member) => member.user_uid)
  const org = world.orgs.get(team.org_uid ?? '')
  const admins = org?.members.filter(({ level }) => level === 'ADMIN').map(({ user_uid }) => user_uid) ?? []
  for (const uid of new Set([...people, ...left, ...admins]))
    world.push([uid], 'team-push', teamFor(world, team, uid))
}
