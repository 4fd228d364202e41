import type { DataOf, Envelope, ReplyOf } from '../protocol'
import type { FileObj } from '../records/files'
import type { AttachedMedia } from '../records/messages'
import type { PatientLog, PatientObj } from '../records/patients'
import { PatientObjs } from '../records/patients'
import { refuseWithout } from '../refusal'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'
import { nextSendKey } from '../send-key'
import { processText } from '../text'
import { UnsentMessages } from './unsent'

/** Notes, activity and files on a patient's card. */
export interface PatientNotesStore {
  /**
   * The note stands in the patient's `logs` at once, pending until the server has it and `failed` when
   * it was refused; with the same key it is sent again. Until then it outlives a reload.
   */
  addPatientNote(patient_uid: string, note: string, key?: number): Promise<Envelope<PatientLog>>
  editPatientNote(patient_uid: string, log_id: number, body: PatientLog['body']): Promise<Envelope>
  /** Sends the first of the files. */
  addPatientVoiceNote(patient_uid: string, files: Partial<FileObj>[]): Promise<Envelope>
  getPatientLogs(payload: DataOf<'get-patient-logs'>): Promise<ReplyOf<'get-patient-logs'>>
  addMediaPatient(patient_uid: string, media: AttachedMedia): Promise<Envelope>
  removePatientMedia(payload: DataOf<'remove-patient-media'>): Promise<Envelope>
}

const isSameNote = (a: PatientLog, b: PatientLog) =>
  a.log_id === b.log_id || (!!a.key && a.key === b.key && a.user_uid === b.user_uid)

const unsent = new UnsentMessages<PatientLog>('note')

/** Whether a note that was sent from here still waits for the server, which has told of these. */
function isAwaited(note: PatientLog, told: PatientLog[]): boolean {
  const isStored = told.some((log) => isSameNote(log, note))
  if (note.pending && isStored) unsent.forget(note.patient_uid!, note.key!)
  return !!note.pending && !isStored
}

/** The server's notes with those of the stored ones that it does not have yet. */
export const withUnconfirmedNotes = (logs: PatientLog[], stored: PatientLog[] = []): PatientLog[] => [
  ...logs,
  ...stored.filter((note) => isAwaited(note, logs)),
]

function putNote(patient: PatientObj, note: PatientLog) {
  if (patient._loadState === 'NOT_FOUND') return
  const index = patient.logs.findIndex((log) => isSameNote(log, note))
  if (index < 0) patient.logs.push(note)
  else patient.logs[index] = note
}

/** Notes that had not arrived when the page was left wait on their cards to be sent again. */
function restoreUnsent(root: Root) {
  for (const { uid, message: note } of unsent.all()) {
    const patient = PatientObjs(root.patientObjStore).get(uid, true)
    if (!patient.logs.some((log) => isSameNote(log, note))) putNote(patient, { ...note, failed: true })
  }
}

export const _patientNotes = rootMixin<PatientNotesStore>()({
  created() {
    this.when(this, 'connected', () => restoreUnsent(this))
  },

  methods: {
    async addPatientNote(patient_uid, text, key = nextSendKey()) {
      const patient = PatientObjs(this.patientObjStore).get(patient_uid, true)
      const note = processText(text)
      const pending: PatientLog = {
        log_id: key,
        key,
        timestamp: key,
        log_level: 'is-note',
        user_uid: this.userObj.user_uid,
        patient_uid,
        body: { note },
        history: [],
        pending: true,
      }
      const earlier = patient.logs.find((log) => isSameNote(log, pending))
      if (earlier && !earlier.failed) return { data: earlier }
      putNote(patient, pending)
      unsent.keep(patient_uid, key, pending)

      const reply = await this.wsApi('add-patient-note', { patient_uid, note, key })
      // The stored copy may be there already; then nothing depends on the answer, which may be lost.
      const stored = patient.logs.find((log) => !log.pending && isSameNote(log, pending))
      if (stored || reply.data) unsent.forget(patient_uid, key)
      if (stored) return { data: stored }
      putNote(patient, reply.data ? { ...reply.data, key } : { ...pending, failed: true })
      return reply
    },

    editPatientNote(patient_uid, log_id, body) {
      return this.wsApi('edit-patient-note', { patient_uid, log_id, body })
    },

    async addPatientVoiceNote(patient_uid, [media]) {
      return refuseWithout(media) ?? this.wsApi('add-patient-voice-note', { patient_uid, media: media! })
    },

    async getPatientLogs(payload) {
      const reply = await this.wsApi('get-patient-logs', payload)
      const patient = PatientObjs(this.patientObjStore).get(payload.patient_uid)
      if (patient?.logs.some(({ pending }) => pending))
        patient.logs = patient.logs.filter((log) => !log.pending || isAwaited(log, reply.data ?? []))
      return reply
    },

    addMediaPatient(patientUid, media) {
      return this.wsApi('add-patient-media', { patientUid, media })
    },

    removePatientMedia(payload) {
      return this.wsApi('remove-patient-media', payload)
    },
  },
})
