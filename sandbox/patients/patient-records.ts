/*
 * Holds the sandbox's patient cards with their subscriptions, log, media and links, and the rules
 * for who may read or change them. Handlers make their changes through changePatient, which
 * compares the subscribers before and after, pushes each one their own view built by recordFor,
 * and retracts the card from those who dropped out. Access comes first from a subscription and
 * otherwise from a team or an organisation, as levelOf decides. The wrappers byReader and byCarer
 * look up the patient, check the asker and then go through changePatient.
 */
import type { Envelope } from '../../src/core/protocol'
import type { PatientRecord } from '../../src/core/protocol/patients'
import type { Unreads } from '../../src/core/protocol/unreads'
import type {
  PatientLevel,
  PatientLog,
  PatientMedia,
  PatientObj,
  PatientProvider,
  PatientSub,
} from '../../src/core/records/patients'
import { isGone } from '../cases/case-records'
import { isColleague } from '../orgs/org-records'
import { userToken } from '../account/people'
import { isTeamMember } from '../teams/team-records'
import { pushUnreads } from '../unreads'
import type { Asker, World } from '../world'

export interface SandboxSub extends PatientSub {
  tags: string[]
}

export interface SandboxPatient {
  patient_uid: string
  /** The fields that users fill in. */
  card: Partial<PatientObj>
  creator_uid: string
  date_created: number
  subs: SandboxSub[]
  /** Oldest first; `by` is the user who caused the entry. */
  logs: (PatientLog & { by: string })[]
  media: PatientMedia[]
  case_keys: string[]
  shared_with_teams: string[]
}

export const emptyPatient = (
  patient_uid: string,
  creator_uid: string,
  card: Partial<PatientObj>,
): SandboxPatient => ({
  patient_uid,
  card,
  creator_uid,
  date_created: 0,
  subs: [],
  logs: [],
  media: [],
  case_keys: [],
  shared_with_teams: [],
})

/**
 * One counter serves all worlds in the process, so the ids do not start again when a new world is
 * made.
 */
let lastLogId = 1000

export function addLog(
  world: World,
  patient: SandboxPatient,
  by: string,
  entry: Pick<PatientLog, 'log_level' | 'body'> & Partial<PatientLog>,
): PatientLog {
  // Without skippedIds the first entry gets 1001 and the next 1002; if it returned 4, the step
  // would be 5 and the ids would have a gap.
  lastLogId += 1 + (world.skippedIds?.() ?? 0)
  // The entry is spread last, so its own timestamp or user_uid replaces the defaults; a seeded
  // note keeps its past time this way.
  const log = {
    log_id: lastLogId,
    timestamp: world.now(),
    patient_uid: patient.patient_uid,
    history: [],
    ...entry,
  }
  patient.logs.push({ ...log, by })
  return log
}

export function logCreation(
  world: World,
  patient: SandboxPatient,
  { timestamp = world.now(), via = '' }: { timestamp?: number; via?: string } = {},
): void {
  // `via` is appended directly, so it must bring its own leading space.
  const note = `${userToken(patient.creator_uid)} created the patient card${via}`
  patient.date_created = timestamp
  addLog(world, patient, patient.creator_uid, { log_level: 'no-update', body: { note }, timestamp })
}

/** Logs changed fields with their previous values. */
export function logChange(
  world: World,
  patient: SandboxPatient,
  by: string,
  updated: Record<string, unknown>,
  previous: Record<string, unknown>,
  timestamp = world.now(),
): void {
  const note = `${userToken(by)} updated the patient card`
  addLog(world, patient, by, { log_level: 'is-update', body: { note, updated, previous }, timestamp })
}

/**
 * Gives the provider to store on a card, from the user's own places of work. Keeps the stored one if it is
 * sent back unchanged, because it may belong to a colleague.
 */
export function providerOf(
  world: World,
  uid: string,
  chosen: PatientProvider | null | undefined,
  kept?: PatientProvider | null,
): PatientProvider | null {
  if (!chosen?.mloc_uid) return null
  if (kept && chosen.mloc_uid === kept.mloc_uid && chosen.provider_no === kept.provider_no) return kept
  const places = world.personDetails.get(uid)?.locations ?? []
  // The number and label come from the user's own places, not from what was sent. The empty object
  // stands in for a place that is not found, so the next check covers both that case and a place
  // without a number. In the tests this gives the text "2847194X (Chest Clinic)".
  const { mloc_uid, provider_no, label } = places.find((place) => place.mloc_uid === chosen.mloc_uid) ?? {}
  if (!provider_no) return null
  const text = `${provider_no} (${label})`
  return { mloc_uid, provider_no, label, text, fullLocationLabel: text }
}

/**
 * Entries made by logCreation and logChange carry only `by` and no user_uid, so they do not count
 * as notes.
 */
export const isNote = (log: PatientLog) => !!log.user_uid

export const shownLog = ({ by: _, ...log }: SandboxPatient['logs'][number]): PatientLog => log

export const subOf = (patient: SandboxPatient, uid: string) =>
  patient.subs.find((sub) => sub.user_uid === uid && sub.level !== 'REMOVED')

/** Gives the teams that have a case about the patient. */
function teamsViaCase(world: World, { case_keys }: SandboxPatient): string[] {
  const cases = case_keys.flatMap((key) => world.cases.get(key) ?? [])
  return [...new Set(cases.filter((one) => !isGone(world, one)).map((one) => one.team_uid))]
}

/**
 * Gives the user's level of access. Without a subscription, a team or the organisation may still allow
 * reading.
 */
export function levelOf(world: World, patient: SandboxPatient, uid: string): PatientLevel | undefined {
  // A subscription decides alone, even a pending one, so being in a team does not alter the level
  // of a subscriber.
  const sub = subOf(patient, uid)
  if (sub) return sub.level
  const teams = [...teamsViaCase(world, patient), ...patient.shared_with_teams]
  const { org_uid, org_available } = patient.card
  const org = org_available && org_uid ? world.orgs.get(org_uid) : undefined
  const mayRead = (org && isColleague(org, uid)) || teams.some((team) => isTeamMember(world, team, uid))
  return mayRead ? 'READ_ONLY' : undefined
}

/**
 * Remembers who can read the card. Call the result after a change: it retracts the card from users who no
 * longer can.
 */
export function watchReaders(world: World, patient: SandboxPatient): () => void {
  const readers = () => [...world.people.keys()].filter((uid) => levelOf(world, patient, uid))
  const before = readers()
  return () => {
    const after = new Set(readers())
    const gone = before.filter((uid) => !after.has(uid))
    world.push(gone, 'patient-retract', patient.patient_uid)
  }
}

/**
 * Takes the largest timestamp rather than the last entry, because entries can be logged with a
 * given time; an empty list gives 0.
 */
const newest = (logs: PatientLog[]) => logs.reduce((max, log) => Math.max(max, log.timestamp), 0)

/** Gives the patient as this user sees it. */
export function recordFor(world: World, patient: SandboxPatient, uid: string): PatientRecord {
  const sub = subOf(patient, uid)
  // `shared` is spread after the card, so patient_uid and the other record fields win over fields
  // of the same name on the card.
  const { card, subs, logs, ...shared } = patient
  // A long log is cut to its last 20 entries, so the first note and the first other entry are sent
  // separately. With 161 entries, 142 to 161 go out in `logs`.
  const firsts = [logs.find(isNote), logs.find((log) => !isNote(log))]
  return {
    ...card,
    ...shared,
    access_via_case: teamsViaCase(world, patient),
    level: levelOf(world, patient, uid),
    level_since: sub?.level_since ?? null,
    level_meta: sub?.meta ?? null,
    archived: !!sub?.archived,
    tags: sub?.tags ?? [],
    last_read: sub?.last_read ?? 0,
    last_log_read: sub?.last_log_read ?? 0,
    last_update: newest(logs),
    last_update_to_read: newest(logs.filter((log) => log.by !== uid)),
    timestamp: newest(logs),
    subs: subs.map(({ tags: _, ...others }) => {
      const person = world.people.get(others.user_uid)
      return { ...others, deactivated: !!person?.deactivated, location_label: person?.location.label }
    }),
    logs: logs.slice(-20).map(shownLog),
    first_logs: firsts.flatMap((log) => (log ? [shownLog(log)] : [])),
  }
}

const isUnread = ({ logs }: SandboxPatient, { user_uid, last_read = 0, last_log_read = 0 }: SandboxSub) => {
  // The user's own entries do not make a card unread. With last_read 100, an entry by someone else
  // at 120 does; so does a note at 90 when last_log_read is 80, even though last_read is past it.
  const byOthers = logs.filter((log) => log.by !== user_uid)
  return newest(byOthers) > last_read || newest(byOthers.filter(isNote)) > last_log_read
}

/** Gives the patients with something that this user has not read or answered. */
export function unreadPatients(world: World, uid: string): Unreads['patients'] {
  const mine = [...world.patients.values()].flatMap((patient) => {
    const sub = subOf(patient, uid)
    return sub && !sub.archived
      ? [{ uid: patient.patient_uid, level: sub.level, unread: isUnread(patient, sub) }]
      : []
  })
  const uidsOf = (test: (entry: (typeof mine)[number]) => boolean) => mine.filter(test).map(({ uid }) => uid)
  // A pending request counts in total and incoming even after it was read, but stays out of
  // sharedPatients and myPatients.
  const isIncoming = (level: PatientLevel) => level === 'PENDING_REFERRAL' || level === 'PENDING_HANDOVER'
  return {
    unread: uidsOf(({ unread }) => unread),
    total: uidsOf(({ unread, level }) => unread || isIncoming(level)),
    sharedPatients: uidsOf(({ unread, level }) => unread && level !== 'PRIMARY' && !isIncoming(level)),
    incoming: uidsOf(({ level }) => isIncoming(level)),
    myPatients: uidsOf(({ unread, level }) => unread && level === 'PRIMARY'),
    handovers: uidsOf(({ level }) => level === 'PENDING_HANDOVER'),
    referrals: uidsOf(({ level }) => level === 'PENDING_REFERRAL'),
  }
}

const subscribersOf = (patient: SandboxPatient) =>
  patient.subs.filter((sub) => sub.level !== 'REMOVED').map((sub) => sub.user_uid)

/**
 * Changes a patient. Unless that is refused, pushes the card to its subscribers and retracts it from users
 * who have lost access.
 */
export function changePatient<T>(world: World, patient: SandboxPatient, change: () => T): T {
  const before = subscribersOf(patient)
  const result = change()
  // Nothing is rolled back on a refusal, so `change` must return its error before it alters the
  // patient.
  if ((result as Envelope | undefined)?.error) return result
  const after = subscribersOf(patient)
  for (const uid of after) world.push([uid], 'patient-push', recordFor(world, patient, uid))
  world.push(
    before.filter((uid) => !after.includes(uid)),
    'patient-retract',
    patient.patient_uid,
  )
  pushUnreads(world, new Set([...before, ...after]))
  return result
}

/** Gives access to users who have none yet. */
export function giveAccess(world: World, patient: SandboxPatient, uids: string[]): void {
  for (const uid of uids) {
    // Finds removed entries as well, so a returning user gets the old entry back with its tags and
    // read times instead of a second one. An id that occurs twice in `uids` is skipped the second
    // time.
    const sub = patient.subs.find((known) => known.user_uid === uid)
    if (sub && sub.level !== 'REMOVED') continue
    const access = { level: 'VIEW_EXTRA', level_since: world.now() } as const
    if (sub) Object.assign(sub, access)
    else patient.subs.push({ user_uid: uid, ...access, last_read: 0, last_log_read: 0, tags: [] })
  }
}

type Act<P> = (patient: SandboxPatient, payload: P, me: Asker) => Envelope<never> | void

/**
 * Called in three steps: the rule, then the world and the act, then each request. An unknown
 * patient and a forbidden one get the same refusal.
 */
const guarded =
  (isAllowed: (patient: SandboxPatient, uid: string) => boolean, refusal: string) =>
  <P extends { patient_uid: string }>(world: World, act: Act<P>) =>
  (payload: P, me: Asker): Envelope<never> => {
    const patient = world.patients.get(payload.patient_uid)
    if (!patient || !isAllowed(patient, me.uid)) return { error: refusal }
    return changePatient(world, patient, () => act(patient, payload, me)) ?? {}
  }

export const byReader = guarded(
  (patient, uid) => !!subOf(patient, uid),
  'You no longer have access to this patient',
)

export const byCarer = guarded(
  (patient, uid) => subOf(patient, uid)?.level === 'PRIMARY',
  'Only the primary carer can do this',
)
