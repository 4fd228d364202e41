/*
 * Answers the requests for a patient's notes, activity log and files. Notes, voice notes and file
 * changes all end as entries in the patient's log through addLog, while files are also kept in
 * patient.media. Writing mostly asks for a sub of the asker's own, whereas reading the log asks
 * for any level from levelOf. Log entries leave through shownLog, and get-patient-logs pages
 * through them by log_id.
 */
import type { PatientRequests } from '../../src/core/protocol/patients'
import type { FileObj } from '../../src/core/records/files'
import {
  addLog,
  byReader,
  changePatient,
  giveAccess,
  isNote,
  levelOf,
  shownLog,
  subOf,
} from './patient-records'
import { userToken } from '../account/people'
import type { Handlers, World } from '../world'

type NoteRequests = Pick<
  PatientRequests,
  | 'add-patient-note'
  | 'edit-patient-note'
  | 'add-patient-voice-note'
  | 'get-patient-logs'
  | 'add-patient-media'
  | 'remove-patient-media'
>

/**
 * Also given when the patient or file does not exist, so the asker cannot tell the two cases
 * apart.
 */
const noAccess = { error: 'You no longer have access to this patient' }

const mentioned = (text: string) =>
  [...text.matchAll(/\{@user_uid:([0-9a-f-]{36})/g)].map((token) => token[1]!)

/**
 * Takes what the client sent and fills in the gaps. The owner and both dates are set here whatever
 * the client sent, and the patient's own bucket is used if none is named.
 */
const stored = (world: World, file: Partial<FileObj>, bucket: string, user_uid: string) => ({
  file_uid: file.file_uid ?? '',
  bucket: file.bucket ?? bucket,
  name: file.name ?? '',
  mime: file.mime ?? '',
  meta: file.meta ?? {},
  user_uid,
  date_added: world.now(),
  date_created: world.now(),
})

/** Requests for the notes, activity and files of patients. */
export const patientNotesHandlers = (world: World): Handlers<NoteRequests> => ({
  'add-patient-note': ({ patient_uid, note, key }, me) => {
    const patient = world.patients.get(patient_uid)
    if (!patient || !subOf(patient, me.uid)) return noAccess
    // A note with this marker fails before anything is stored, which gives a way to try out the
    // error path.
    if (note.includes('%FORCE_FAIL%')) return { error: 'Something went wrong.' }
    // A note sent again with the same key returns the entry from the first attempt instead of
    // adding a second. Only the asker's own entries are compared, and without a key each request
    // adds a note.
    const known = key && patient.logs.find((log) => log.key === key && log.user_uid === me.uid)
    if (known) return { data: shownLog(known) }
    const data = changePatient(world, patient, () => {
      // Mentioned people get access before the note is added, so they already belong to the
      // patient when it appears.
      giveAccess(world, patient, mentioned(note))
      return addLog(world, patient, me.uid, { log_level: 'is-note', user_uid: me.uid, body: { note }, key })
    })
    return { data }
  },

  'edit-patient-note': ({ patient_uid, log_id, body }, me) => {
    const patient = world.patients.get(patient_uid)
    const log = patient?.logs.find((entry) => entry.log_id === log_id && entry.user_uid === me.uid)
    if (!patient || !log) return { error: 'Only the author can change a note' }
    // The old text goes into the history before the next line replaces it, together with the time
    // of the edit.
    log.history = [...(log.history ?? []), { body: log.body, timestamp: world.now() }]
    log.body = body
    // The edit does not go through changePatient, so the readers are gathered and told here. The
    // author is among them while their own sub is not REMOVED.
    const readers = patient.subs.filter((sub) => sub.level !== 'REMOVED').map((sub) => sub.user_uid)
    world.push(readers, 'updated-patient-note', { ...shownLog(log), patient_uid })
    return {}
  },

  'add-patient-voice-note': byReader(world, (patient, { media }, me) => {
    const { mime = 'audio/wav', bucket, file_uid } = stored(world, media, patient.patient_uid, me.uid)
    // The entry holds just the reference to the recording, which is not added to patient.media.
    addLog(world, patient, me.uid, {
      log_level: 'is-voice',
      user_uid: me.uid,
      body: { voiceNote: { mime, bucket, file_uid } },
    })
  }),

  'get-patient-logs': ({ patient_uid, opts: { type, beforeLogId = Infinity, limit = 100 } }, me) => {
    const patient = world.patients.get(patient_uid)
    if (!patient || !levelOf(world, patient, me.uid)) return noAccess
    // Without beforeLogId the limit is Infinity, so the newest entries come first. With ids 1 to
    // 5, beforeLogId 4 and limit 2, the answer holds 3 and 2. The filter also makes a new array,
    // so the sort below leaves patient.logs in its own order.
    const wanted = patient.logs.filter(
      (log) => log.log_id < beforeLogId && (!type || isNote(log) === (type === 'notes')),
    )
    return {
      data: wanted
        .sort((a, b) => b.log_id - a.log_id)
        .slice(0, limit)
        .map(shownLog),
    }
  },

  'add-patient-media': ({ patientUid, media: { files = [], note } }, me) => {
    const patient = world.patients.get(patientUid)
    if (!patient || !subOf(patient, me.uid)) return noAccess
    changePatient(world, patient, () => {
      // The one note of the request is put on each of its files.
      const added = files.map((file) => ({ ...stored(world, file, patientUid, me.uid), note }))
      patient.media.push(...added)
      addLog(world, patient, me.uid, {
        log_level: 'is-media',
        media: added,
        body: {
          note: `${userToken(me.uid)} added ${files.length === 1 ? 'a file' : `${files.length} files`}`,
        },
      })
    })
    return {}
  },

  'remove-patient-media': ({ patientUid, file_uid }, me) => {
    const patient = world.patients.get(patientUid)
    const file = patient?.media.find((entry) => entry.file_uid === file_uid)
    if (!patient || !file) return noAccess
    // Files can be removed by the person who added them or by the primary carer.
    if (file.user_uid !== me.uid && subOf(patient, me.uid)?.level !== 'PRIMARY')
      return { error: 'Only the primary carer can remove this file' }
    changePatient(world, patient, () => {
      // The file is marked and stays in patient.media.
      file.removed = true
      addLog(world, patient, me.uid, {
        log_level: 'is-media',
        body: { note: `${userToken(me.uid)} removed a file` },
      })
    })
    return {}
  },
})
