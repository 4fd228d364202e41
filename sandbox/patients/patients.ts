/*
 * Answers the patient requests of the sandbox and offers helpers to share a card or link a case to
 * it. patientsHandlers merges the care and note handlers with its own, which fall into reads, new
 * cards, edits by the primary carer through byCarer, and settings of the asker's own subscription
 * through changeMine. Writes go through changePatient, so the subscribers are pushed the new card.
 * A refusal is returned as a value with `error` and not thrown.
 */
import { randomUUID } from 'node:crypto'
import type { PatientFilters, PatientRecord, PatientRequests } from '../../src/core/protocol/patients'
import type { PatientObj } from '../../src/core/records/patients'
import { patientCareHandlers } from './patient-care'
import { patientNotesHandlers } from './patient-notes'
import { isColleague, pushOrg } from '../orgs/org-records'
import type { SandboxPatient, SandboxSub } from './patient-records'
import {
  byCarer,
  changePatient,
  emptyPatient,
  giveAccess,
  levelOf,
  logChange,
  logCreation,
  providerOf,
  recordFor,
  subOf,
  unreadPatients,
} from './patient-records'
import type { Asker, Handlers, World } from '../world'

export interface PatientsWorld {
  patients: Map<string, SandboxPatient>
}

const pageSize = 8

const isBlank = (value: unknown) => value === null || value === undefined || value === ''

/** Leaves out identifiers with neither a label nor a value. */
const filledIn = (identifiers?: PatientObj['identifiers']) =>
  identifiers?.filter(({ label, value }) => label || !isBlank(value)) ?? null

/** Fields that are sent with a new card but are not stored on it. */
interface GivenBeside {
  attachedMediaDisabled?: unknown
  /** How the card was created, for example " via NilRead Integration." */
  appendNote?: string
}

function createPatient(world: World, by: string, given: Partial<PatientObj>): string {
  const { attachedMediaDisabled: _, appendNote, ...card } = given as Partial<PatientObj> & GivenBeside
  const provider = providerOf(world, by, card.provider)
  const patient = emptyPatient(randomUUID(), by, {
    ...card,
    provider,
    identifiers: filledIn(card.identifiers),
  })
  // Stored before the change runs, so that code reading world.patients during the pushes, as
  // unreadPatients does, finds the new card.
  world.patients.set(patient.patient_uid, patient)
  changePatient(world, patient, () => {
    giveAccess(world, patient, [by])
    // The new patient had no subscriptions, so giveAccess has just put the creator at index 0 with
    // VIEW_EXTRA, which is raised here.
    patient.subs[0]!.level = 'PRIMARY'
    logCreation(world, patient, { via: appendNote })
  })
  if (card.org_available) pushOrg(world, card.org_uid ?? null)
  return patient.patient_uid
}

/** Gives access to users who get the patient in a conversation or a team's chat. */
export function sharePatient(world: World, patient_uid: string, uids: string[], team_uid?: string): void {
  const patient = world.patients.get(patient_uid)
  if (!patient) return
  changePatient(world, patient, () => {
    giveAccess(world, patient, uids)
    if (team_uid && !patient.shared_with_teams.includes(team_uid)) patient.shared_with_teams.push(team_uid)
  })
}

/** Links a case to the patient, so that its team may read the card. */
export function linkPatientCase(world: World, patient_uid: string, case_key: string): void {
  const patient = world.patients.get(patient_uid)
  if (!patient || patient.case_keys.includes(case_key)) return
  changePatient(world, patient, () => void patient.case_keys.push(case_key))
}

/**
 * Sorts by what is news to the reader: with level_since 100, another user's entry at 150 and an
 * own entry at 300, the result is 150. The own entry counts only if the other two are 0.
 */
const touched = (patient: PatientRecord) =>
  Math.max(patient.last_update_to_read ?? 0, patient.level_since ?? 0) || (patient.last_update ?? 0)

function matches(patient: PatientRecord, filters: PatientFilters, isUnread: boolean): boolean {
  // Looks at all subscribers too, so a primary carer also finds the patients they have referred to
  // somebody else.
  const asked = (kind: string) => [patient, ...(patient.subs ?? [])].some(({ level }) => level === kind)
  // Each search word must occur somewhere in this text, in any order and across fields. An empty
  // search splits into one empty word, which any text includes, so it filters nothing.
  const text = [patient.first_name, patient.last_name, patient.clinical_info].join(' ').toLowerCase()
  return (
    (filters.archived === undefined || filters.archived === patient.archived) &&
    (!filters.isPending || !!patient.level?.startsWith('PENDING_')) &&
    (!filters.ownedByUser || patient.level === 'PRIMARY') &&
    (!filters.isHandover || asked('PENDING_HANDOVER')) &&
    (!filters.isReferral || asked('PENDING_REFERRAL')) &&
    (!filters.unread || isUnread) &&
    (!filters.tag || !!patient.tags?.includes(filters.tag)) &&
    (filters.searchString ?? '')
      .toLowerCase()
      .split(/\s+/)
      .every((word) => text.includes(word))
  )
}

const lockedCard = { error: 'This patient is locked' }
const notMyOrg = { error: 'You are not part of this organisation' }

export const patientsHandlers = (world: World): Handlers<PatientRequests> => {
  const worksIn = (org_uid: string, me: Asker) => {
    const org = world.orgs.get(org_uid)
    return !!org && isColleague(org, me.uid)
  }

  // Team members and colleagues without a subscription are left out here, though get-patient still
  // lets them open the card.
  const mine = (me: Asker) => [...world.patients.values()].filter((patient) => subOf(patient, me.uid))

  const myTags = (me: Asker) => mine(me).flatMap((patient) => subOf(patient, me.uid)!.tags)

  /** Changes the asker's own settings of some patients. */
  const changeMine = (uids: string[], me: Asker, change: (sub: SandboxSub) => void) => {
    for (const patient of mine(me)) {
      if (uids.includes(patient.patient_uid))
        changePatient(world, patient, () => change(subOf(patient, me.uid)!))
    }
    return {}
  }

  const archive =
    (archived: boolean) => (payload: { patient_uid: string } | { patient_uids: string[] }, me: Asker) =>
      changeMine('patient_uids' in payload ? payload.patient_uids : [payload.patient_uid], me, (sub) => {
        sub.archived = archived
      })

  return {
    ...patientCareHandlers(world),
    ...patientNotesHandlers(world),

    'my-patients': (query, me) => {
      const records = mine(me).map((patient) => recordFor(world, patient, me.uid))
      if ('patient_uid' in query)
        return {
          data: records.filter((patient) => patient.patient_uid === query.patient_uid),
          hasMore: false,
        }
      // Archived patients are missing from this list, so the unread filter never shows one.
      const unread = unreadPatients(world, me.uid).unread
      const wanted = records
        .filter((patient) => matches(patient, query.filters, unread.includes(patient.patient_uid)))
        .sort((a, b) => touched(b) - touched(a))
      // Without olderThan, or if that patient is no longer in the list, findIndex gives -1 and the
      // page starts at 0. If it is at index 7 of 20, the page is 8 to 15 and hasMore is 16 < 20,
      // so true.
      const last = wanted.findIndex((patient) => patient.patient_uid === query.filters.olderThan?.patient_uid)
      const data = wanted.slice(last + 1, last + 1 + pageSize)
      return { data, hasMore: last + 1 + pageSize < wanted.length }
    },

    'get-patient': ({ patient_uid }, me) => ({
      data: patient_uid.flatMap((uid) => {
        const patient = world.patients.get(uid)
        return patient && levelOf(world, patient, me.uid) ? [recordFor(world, patient, me.uid)] : []
      }),
    }),

    'create-patient': (card, me) => {
      if (!card.first_name && !card.last_name) return { error: 'Must have at least First Name or Last Name' }
      if (card.org_uid && !worksIn(card.org_uid, me)) return notMyOrg
      return { data: { patient_uid: createPatient(world, me.uid, card) } }
    },

    'update-patient': byCarer(world, (patient, { patientObj }, me) => {
      const card = patient.card as Record<string, unknown>
      // An undefined provider or identifiers leaves the stored value alone, while null clears it.
      const { provider, identifiers, ...rest } = patientObj
      const given = {
        ...rest,
        ...(identifiers !== undefined && { identifiers: filledIn(identifiers) }),
        ...(provider !== undefined && {
          provider: providerOf(world, me.uid, provider, patient.card.provider),
        }),
      }
      // Only real differences remain. Null and undefined count as equal, and objects are compared
      // as JSON text, so a different key order counts as a change.
      const updated = Object.fromEntries(
        Object.entries(given).filter(
          ([field, value]) => JSON.stringify(value ?? null) !== JSON.stringify(card[field] ?? null),
        ),
      )
      const fields = Object.keys(updated)
      if (!fields.length) return { error: 'Nothing to update' }
      // A locked card takes a new provider and nothing else; changing `locked` itself is refused
      // as well.
      if (patient.card.locked && fields.some((field) => field !== 'provider')) return lockedCard
      // Must be read before the assignment below, which overwrites the card in place.
      const previous = Object.fromEntries(fields.map((field) => [field, card[field] ?? null]))
      Object.assign(card, updated)
      logChange(world, patient, me.uid, updated, previous)
    }),

    'copy-patient': ({ patient_uid }, me) => {
      const patient = world.patients.get(patient_uid)
      if (!patient || !subOf(patient, me.uid)) return { error: 'You no longer have access to this patient' }
      // The clone keeps nested objects apart from the original card. createPatient looks the
      // provider up among the copier's own places, so it becomes null if they do not work there.
      createPatient(world, me.uid, structuredClone({ ...patient.card, locked: false }))
      return {}
    },

    'update-patient-org': byCarer(world, (patient, { org_uid, org_available }, me) => {
      const { card } = patient
      if (card.locked) return lockedCard
      if (org_uid && !worksIn(org_uid, me)) return notMyOrg
      const before = card.org_uid
      // A new organisation starts with the card unavailable; the next line can make it available
      // in the same request, but only if the card has an organisation.
      if (org_uid !== undefined) Object.assign(card, { org_uid, org_available: false })
      if (org_available !== undefined) card.org_available = !!org_available && !!card.org_uid
      for (const uid of new Set([before, card.org_uid])) pushOrg(world, uid ?? null)
      return undefined
    }),

    'mark-patient-read': ({ patient_uids, readType }, me) =>
      changeMine(patient_uids, me, (sub) => {
        // 'log' moves only the time for notes, 'card' only the one for the card, and any other
        // value moves both.
        if (readType !== 'log') sub.last_read = world.now()
        if (readType !== 'card') sub.last_log_read = world.now()
      }),

    'patient-archive': archive(true),
    'patient-restore': archive(false),

    'my-patients-tags': (_, me) => [...new Set(myTags(me))],
    'patient-add-tag': ({ tag, patient_uid }, me) =>
      changeMine([patient_uid], me, (sub) => {
        // Makes a new array because the stored one may be the array of the seed data, which a push
        // would alter for worlds seeded later.
        if (!sub.tags.includes(tag)) sub.tags = [...sub.tags, tag]
      }),
    'patient-remove-tag': ({ tag, patient_uid }, me) =>
      changeMine([patient_uid], me, (sub) => {
        sub.tags = sub.tags.filter((known) => known !== tag)
      }),
    'patients-delete-tag': ({ tag }, me) => {
      const tagged = mine(me).filter((patient) => subOf(patient, me.uid)!.tags.includes(tag))
      return changeMine(
        tagged.map((patient) => patient.patient_uid),
        me,
        (sub) => {
          sub.tags = sub.tags.filter((known) => known !== tag)
        },
      )
    },
  }
}
