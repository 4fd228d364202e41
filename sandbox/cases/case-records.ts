import type { CaseRecord } from '../../src/core/records/cases'
import { Cases } from '../../src/core/records/cases'
import type { MessageBody } from '../../src/core/records/messages'
import { postMessage, postTeamMessage } from '../messages/message-records'
import { linkPatientCase } from '../patients/patients'
import { userToken } from '../account/people'
import { isTeamMember, teamMembers } from '../teams/team-records'
import { pushUnreads } from '../unreads'
import type { World } from '../world'

/**
 * A case of one team. A request to several teams is several cases with one conversation: each has its own
 * number, but claim and state are the same for all.
 */
export interface SandboxCase extends Omit<CaseRecord, '_loadState'> {
  case_id: number
  team_uid: string
  group_uid: string
  user_uid: string
  date_created: number
  subject: string
  state: 'OPEN' | 'CLOSED'
  /** The guest to whom the case was sent. */
  guest_uid?: string
  /** Used by the reports. */
  past: {
    date_claimed?: number
    /** When the claim was pushed; infinity until then. */
    claim_told?: number
    date_closed?: number
    closing_notes?: string | null
    case_origin?: string | null
  }
}

type NewCase = Partial<SandboxCase> & Pick<SandboxCase, 'team_uid' | 'group_uid' | 'user_uid' | 'subject'>

export function addCase(world: World, record: NewCase): SandboxCase {
  const { team_uid, patient_uid } = record
  const lastId = world.lastCaseIds.get(team_uid) ?? 0
  const case_id = record.case_id ?? lastId + 1
  world.lastCaseIds.set(team_uid, Math.max(lastId, case_id))
  const case_key = `${team_uid}:${case_id}`
  const { _loadState, ...empty } = Cases([]).upsert({ case_key })
  const given = Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined))
  const one = {
    ...empty,
    date_created: world.now(),
    state: 'OPEN',
    past: {},
    original_case_type: record.case_type,
    ...(record.case_type?.startsWith('GUEST') && { original_guest_case_key: case_key }),
    ...given,
    individual_uid: world.teams.get(team_uid)?.individual_uid,
    case_id,
    case_key,
  }
  world.cases.set(case_key, one as SandboxCase)
  const { group_uid } = record
  world.casesByGroup.set(group_uid, [...allCasesOf(world, group_uid), one as SandboxCase])
  if (patient_uid) linkPatientCase(world, patient_uid, case_key)
  return one as SandboxCase
}

/** Whether the team no longer has the case, because the case or the team is deleted. */
export const isGone = (world: World, one: SandboxCase): boolean =>
  one.deleted || !!world.teams.get(one.team_uid)?.deleted

/** Gives all cases of a conversation, also those that their team no longer has. */
export const allCasesOf = (world: World, group_uid: string): SandboxCase[] =>
  world.casesByGroup.get(group_uid) ?? []

export const casesOf = (world: World, group_uid: string): SandboxCase[] =>
  allCasesOf(world, group_uid).filter((one) => !isGone(world, one))

/**
 * Gives everybody who may follow the conversation about a case: its creator, its guest and the teams that
 * have it.
 */
export const casePeople = (world: World, group_uid: string): string[] => {
  const cases = allCasesOf(world, group_uid)
  const teams = cases.filter((one) => !isGone(world, one)).flatMap((one) => teamMembers(world, one.team_uid))
  const others = cases.flatMap((one) => one.guest_uid ?? [])
  return [...new Set([...cases.map((one) => one.user_uid), ...others, ...teams])]
}

export const maySee = (world: World, one: SandboxCase, uid: string): boolean =>
  one.user_uid === uid ||
  one.guest_uid === uid ||
  casesOf(world, one.group_uid).some((shared) => isTeamMember(world, shared.team_uid, uid))

const weights = { NORMAL: 1, HIGH: 2, URGENT: 3 }

/** Gives the case as it is sent to the client. */
export function caseFor(world: World, one: SandboxCase): Partial<CaseRecord> {
  const { past: _past, guest_uid: _guest, ...record } = one
  const { last_chats = null, last_message_timestamp = 0 } = world.groups.get(one.group_uid) ?? {}
  return {
    ...record,
    deleted: isGone(world, one),
    last_chats,
    last_message_timestamp,
    last_touch: last_message_timestamp,
    teams_with_access: casesOf(world, one.group_uid).map((shared) => shared.team_uid),
    team_name: world.teams.get(one.team_uid)?.name,
    s_identifiers: one.identifiers.map(({ value }) => (typeof value === 'string' ? value : '')).join(' '),
    priority_weight: weights[one.priority ?? 'NORMAL'],
    status_weight: one.state === 'CLOSED' ? 1 : one.claimed_by ? 2 : 3,
  }
}

/** Pushes the cases of a conversation to everybody who may follow it. */
export function pushCases(world: World, group_uid: string, alsoTo: string[] = []): void {
  const people = [...casePeople(world, group_uid), ...alsoTo]
  const cases = casesOf(world, group_uid)
  for (const { past } of cases) if (past.claim_told === Infinity) past.claim_told = world.now()
  world.push(
    people,
    'case-push',
    cases.map((one) => caseFor(world, one)),
  )
  pushUnreads(world, people)
}

/**
 * Gives the first message of a case's conversation. The text of the case is not part of it, because the card
 * above shows it.
 */
export const openingOf = ({ user_uid }: SandboxCase): MessageBody => ({
  type: 'CASE_LOG',
  logs: [`Case created by ${userToken(user_uid)}`],
})

/** Records an event in the case's conversation and in the chat of each team that has the case. */
export function logCase(
  world: World,
  { group_uid }: SandboxCase,
  by: string,
  type: string,
  log: string,
  more: MessageBody = {},
): void {
  const bodyFor = (name: string) => ({
    ...more,
    type,
    logs: [`${userToken(by)} ${log.replace('the case', name)}`],
  })
  postMessage(world, group_uid, by, bodyFor('the case'))
  for (const { team_uid, case_key } of casesOf(world, group_uid))
    if (!world.teams.get(team_uid)?.individual_uid)
      postTeamMessage(world, team_uid, by, { ...bodyFor(`{case_key:${case_key}}`), case_key })
}

/** Sets who has claimed the case, for all teams that share it; null gives the case back. */
export function claim(world: World, one: SandboxCase, by: string | null): void {
  for (const shared of casesOf(world, one.group_uid)) {
    shared.claimed_by = by
    shared.claimed_from_team = by && one.team_uid
    if (by) Object.assign(shared.past, { date_claimed: world.now(), claim_told: Infinity })
  }
}

/** Gives back the user's claims for a team, because the user left the team or is inactive in it. */
export function freeClaims(world: World, team_uid: string, uid: string): void {
  for (const one of world.cases.values()) {
    const isTheirs = one.claimed_by === uid && one.claimed_from_team === team_uid && one.team_uid === team_uid
    if (!isTheirs || one.state === 'CLOSED' || isGone(world, one)) continue
    claim(world, one, null)
    logCase(world, one, uid, 'ABANDON_CASE', 'abandoned the case')
    pushCases(world, one.group_uid, [uid])
  }
}
