/*
 * Fills the sandbox with patients and answers the requests that list, create, change, tag and
 * archive them. seedPatients puts a new map into world.patients, so it has to run before the
 * functions that look patients up there. A patient has one card shared by its readers, and a sub
 * for each user with that user's level, tags, archive flag and read times. Handlers find the
 * patient, check the asker's access and make their change inside changePatient or byCarer. Answers
 * are built by recordFor from the asker's point of view. Care and note requests come from two
 * other handler sets, merged into the same object.
 */
import { randomUUID } from 'node:crypto'
import type { PatientFilters, PatientRecord, PatientRequests } from '../src/core/protocol/patients'
import type { PatientObj } from '../src/core/records/patients'
import { patientCareHandlers } from './patient-care'
import { patientNotesHandlers } from './patient-notes'
import type { SandboxPatient, SandboxSub } from './patient-records'
import {
  addLog,
  byCarer,
  changePatient,
  giveAccess,
  levelOf,
  recordFor,
  subOf,
  unreadPatients,
  userToken,
} from './patient-records'
import { patients as seeds } from './patient-seed'
import { personUid } from './people'
import { uidOf } from './uid'
import type { Asker, Handlers, World } from './world'

export interface PatientsWorld {
  /**
   * Keyed by patient_uid.
   */
  patients: Map<string, SandboxPatient>
}

/**
 * Length of one page of my-patients.
 */
const pageSize = 8

/**
 * The arrays are made anew on each call, so patients do not share them. The card is kept by
 * reference, so a caller that still needs its own object has to pass a copy. The creation date
 * stays 0 until logCreation sets it.
 */
const emptyPatient = (patient_uid: string, creator_uid: string, card: Partial<PatientObj>) => ({
  patient_uid,
  card,
  creator_uid,
  date_created: 0,
  subs: [] as SandboxSub[],
  logs: [],
  media: [],
  case_keys: [],
  access_via_case: [],
  shared_with_teams: [],
})

/**
 * Sets the creation date and writes the log entry with one timestamp, so the two agree. Seeding
 * passes a time in the past.
 */
function logCreation(world: World, patient: SandboxPatient, timestamp = world.now()) {
  const note = `${userToken(patient.creator_uid)} created the patient card`
  patient.date_created = timestamp
  addLog(world, patient, patient.creator_uid, { log_level: 'no-update', body: { note }, timestamp })
}

/** Fills this part of the hospital. */
export function seedPatients(world: World): void {
  const now = world.now()
  world.patients = new Map()
  for (const { card, subs, since, notes = [], media = [] } of seeds) {
    // The id follows from the name, so it is the same on each start: first name Ann and last name
    // Lee give uidOf('patient:ann-lee'). Two seeds with the same name would share one id, and the
    // later would replace the earlier in the map.
    const patient_uid = uidOf(`patient:${card.first_name}-${card.last_name}`.toLowerCase())
    // The first person listed in subs counts as the creator, so the order in the seed matters and
    // subs may not be empty. The card is copied because later updates assign to it and would
    // otherwise change the seed.
    const patient: SandboxPatient = emptyPatient(patient_uid, personUid(Object.keys(subs)[0]!), { ...card })
    patient.subs = Object.entries(subs).map(([name, sub]) => {
      // Inside this callback notes means the text that goes with the person's request, not the
      // patient's notes from the outer loop.
      const { level, unread, tags = [], archived, priority, notes } = sub
      // A read time of 0 lies before every log entry, which leaves the patient unread. Otherwise
      // everything up to the start counts as read.
      const read = unread ? 0 : now
      return {
        user_uid: personUid(name),
        level,
        level_since: world.at(...since),
        last_read: read,
        last_log_read: read,
        archived,
        tags,
        meta: priority && { priority, notes },
      }
    })
    patient.media = media.map(({ by, time, ...file }) => ({
      ...file,
      file_uid: uidOf(`file:${file.name}`),
      bucket: patient_uid,
      user_uid: personUid(by),
      date_added: world.at(0, time),
      date_created: world.at(0, time),
    }))
    // The creation entry is added before the notes, so it comes first in the log.
    logCreation(world, patient, world.at(...since))
    for (const [author, daysAgo, time, note] of notes) {
      const user_uid = personUid(author)
      const timestamp = world.at(daysAgo, time)
      addLog(world, patient, user_uid, { log_level: 'is-note', user_uid, body: { note }, timestamp })
    }
    world.patients.set(patient_uid, patient)
  }
}

/**
 * The patient has to be in the map and have its first sub before the level is set. As subs starts
 * out empty, its first entry is the one giveAccess made for the creator, who then becomes the
 * primary carer.
 */
function createPatient(world: World, by: string, card: Partial<PatientObj>): string {
  const patient = emptyPatient(randomUUID(), by, card)
  world.patients.set(patient.patient_uid, patient)
  changePatient(world, patient, () => {
    giveAccess(world, patient, [by])
    patient.subs[0]!.level = 'PRIMARY'
    logCreation(world, patient)
  })
  return patient.patient_uid
}

/** Whoever gets a patient in a conversation or a team may open the card. */
export function sharePatient(world: World, patient_uid: string, uids: string[], team_uid?: string): void {
  const patient = world.patients.get(patient_uid)
  if (!patient) return
  changePatient(world, patient, () => {
    giveAccess(world, patient, uids)
    // A team is listed once, however often the patient is shared with it.
    if (team_uid && !patient.shared_with_teams.includes(team_uid)) patient.shared_with_teams.push(team_uid)
  })
}

/** A case about the patient lets its team read the card. */
export function linkPatientCase(world: World, patient_uid: string, case_key: string): void {
  const patient = world.patients.get(patient_uid)
  // Linking the same case again changes nothing and starts no update.
  if (!patient || patient.case_keys.includes(case_key)) return
  // The team is the part of the key before the first colon. The keys t1:a and t1:b add two entries
  // to case_keys but a single t1 to access_via_case.
  const [team_uid] = case_key.split(':')
  changePatient(world, patient, () => {
    patient.case_keys.push(case_key)
    if (!patient.access_via_case.includes(team_uid!)) patient.access_via_case.push(team_uid!)
  })
}

/**
 * Gives the time by which the list is sorted: the later of the last update to read and the last
 * change of level. With 50 and 70 it is 70. If both are missing or 0, last_update is used instead.
 */
const touched = (patient: PatientRecord) =>
  Math.max(patient.last_update_to_read ?? 0, patient.level_since ?? 0) || (patient.last_update ?? 0)

/**
 * A patient has to pass every filter that is set, and a filter left out lets it through.
 */
function matches(patient: PatientRecord, filters: PatientFilters, isUnread: boolean): boolean {
  // Looks at the asker's own level and at those of the other subs, so both the sender and the
  // receiver of a request find the patient.
  const asked = (kind: string) => [patient, ...(patient.subs ?? [])].some(({ level }) => level === kind)
  // join turns missing fields into empty text, so the word undefined cannot be found by a search.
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

export const patientsHandlers = (world: World): Handlers<PatientRequests> => {
  // Patients for which subOf finds an entry of the asker. This is narrower than get-patient, which
  // goes by levelOf.
  const mine = (me: Asker) => [...world.patients.values()].filter((patient) => subOf(patient, me.uid))

  const myTags = (me: Asker) => mine(me).flatMap((patient) => subOf(patient, me.uid)!.tags)

  /** Changes what only the asker sees of some patients. */
  const changeMine = (uids: string[], me: Asker, change: (sub: SandboxSub) => void) => {
    // Ids of patients where the asker has no sub are skipped without an error, and the answer is
    // still an empty object.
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
      // Records are built before filtering because matches and touched read the asker's level,
      // tags and archive flag from them.
      const records = mine(me).map((patient) => recordFor(world, patient, me.uid))
      if ('patient_uid' in query)
        return {
          data: records.filter((patient) => patient.patient_uid === query.patient_uid),
          hasMore: false,
        }
      const unread = unreadPatients(world, me.uid).unread
      const wanted = records
        .filter((patient) => matches(patient, query.filters, unread.includes(patient.patient_uid)))
        .sort((a, b) => touched(b) - touched(a))
      // The page starts after the patient named in olderThan. Without one, or if it is no longer
      // in the list, findIndex gives -1 and the first page is returned. With 20 patients and the
      // cursor at index 7, the page holds indexes 8 to 15 and hasMore is true, since 16 is less
      // than 20.
      const last = wanted.findIndex((patient) => patient.patient_uid === query.filters.olderThan?.patient_uid)
      const data = wanted.slice(last + 1, last + 1 + pageSize)
      return { data, hasMore: last + 1 + pageSize < wanted.length }
    },

    'get-patient': ({ patient_uid }, me) => ({
      data: patient_uid.flatMap((uid) => {
        // Patients that are unknown or closed to the asker are left out, so the answer can be
        // shorter than the list of ids.
        const patient = world.patients.get(uid)
        return patient && levelOf(world, patient, me.uid) ? [recordFor(world, patient, me.uid)] : []
      }),
    }),

    'create-patient': (card, me) => {
      if (!card.first_name && !card.last_name) return { error: 'Must have at least First Name or Last Name' }
      return { data: { patient_uid: createPatient(world, me.uid, card) } }
    },

    'update-patient': byCarer(world, (patient, { patientObj }, me) => {
      const card = patient.card as Record<string, unknown>
      // Keeps just the fields whose value differs. Missing and null count as equal, so sending
      // null for an absent field is no change. Comparing JSON text lets nested objects such as the
      // provider be compared by content.
      const updated = Object.fromEntries(
        Object.entries(patientObj).filter(
          ([field, value]) => JSON.stringify(value ?? null) !== JSON.stringify(card[field] ?? null),
        ),
      )
      const fields = Object.keys(updated)
      if (!fields.length) return { error: 'Nothing to update' }
      // On a locked card the provider may still change, but one other changed field refuses the
      // whole request.
      if (patient.card.locked && fields.some((field) => field !== 'provider'))
        return { error: 'This patient is locked' }
      // The old values have to be read before Object.assign overwrites them. Absent ones are
      // logged as null.
      const previous = Object.fromEntries(fields.map((field) => [field, card[field] ?? null]))
      Object.assign(card, updated)
      const note = `${userToken(me.uid)} updated the patient card`
      addLog(world, patient, me.uid, { log_level: 'is-update', body: { note, updated, previous } })
    }),

    'copy-patient': ({ patient_uid }, me) => {
      const patient = world.patients.get(patient_uid)
      if (!patient || !subOf(patient, me.uid)) return { error: 'You no longer have access to this patient' }
      // The clone is deep, so the two cards share no nested objects. Subs, logs and media are not
      // carried over, and the asker becomes the primary carer of the copy.
      createPatient(world, me.uid, structuredClone({ ...patient.card, locked: false }))
      return {}
    },

    'update-patient-org': byCarer(world, (patient, { org_uid, org_available }) => {
      // Choosing an organisation first withdraws the availability, and the next line can grant it
      // again in the same request. Without an organisation on the card, availability ends up false
      // whatever was asked.
      if (org_uid !== undefined) Object.assign(patient.card, { org_uid, org_available: false })
      if (org_available !== undefined) patient.card.org_available = !!org_available && !!patient.card.org_uid
    }),

    'mark-patient-read': ({ patient_uids, readType }, me) =>
      changeMine(patient_uids, me, (sub) => {
        // The value log touches the log time alone, card the card time alone, and anything else
        // sets both.
        if (readType !== 'log') sub.last_read = world.now()
        if (readType !== 'card') sub.last_log_read = world.now()
      }),

    'patient-archive': archive(true),
    'patient-restore': archive(false),

    'my-patients-tags': (_, me) => [...new Set(myTags(me))],
    'patient-add-tag': ({ tag, patient_uid }, me) =>
      changeMine([patient_uid], me, (sub) => {
        // A new array is assigned instead of pushing, because a seeded sub still holds the array
        // of its seed.
        if (!sub.tags.includes(tag)) sub.tags = [...sub.tags, tag]
      }),
    'patient-remove-tag': ({ tag, patient_uid }, me) =>
      changeMine([patient_uid], me, (sub) => {
        sub.tags = sub.tags.filter((known) => known !== tag)
      }),
    'patients-delete-tag': ({ tag }, me) => {
      // Narrowed to patients that carry the tag, so the others do not go through changePatient for
      // nothing.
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
