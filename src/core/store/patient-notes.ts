import { command } from '../command'
import { once } from '../once'
import type { DataOf, Envelope, ReplyOf } from '../protocol'
import type { FileObj } from '../records/files'
import type { AttachedMedia } from '../records/messages'
import type { PatientLog, PatientObj } from '../records/patients'
import { PatientObjs } from '../records/patients'
import { refuseWithout } from '../refusal'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'
import { nextSendKey } from '../send-key'
import { processHtmlTags, processText } from '../text'
import { UnsentMessages } from './unsent'

/** Notes, activity and files on a patient's card. */
export interface PatientNotesStore {
  /**
   * Adds the note to the patient's `logs` at once: `pending` until the server has it, `failed` after a
   * refusal. With the same key it is sent again. It survives a reload until the server has it.
   */
  addPatientNote(patient_uid: string, note: string, key?: number): Promise<Envelope<PatientLog>>
  /** Discards a failed note, or gives the stored one if the server has it after all. */
  discardPatientNote(patient_uid: string, key: number): Promise<Envelope<PatientLog>>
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

/** Whether a pending note is missing from the server's notes. If not, its unsent copy is deleted. */
function isAwaited(note: PatientLog, told: PatientLog[]): boolean {
  const isStored = told.some((log) => isSameNote(log, note))
  if (note.pending && isStored) unsent.forget(note.patient_uid!, note.key!)
  return !!note.pending && !isStored
}

/** The server's notes, followed by the pending ones that it does not have yet. */
export const withUnconfirmedNotes = (logs: PatientLog[], stored: PatientLog[] = []): PatientLog[] => [
  ...logs,
  ...stored.filter((note) => isAwaited(note, logs)),
]

/** Whether a note about the patient waits to be sent again. */
export const hasFailedNote = (root: Root, patient_uid: string): boolean =>
  !!PatientObjs(root.patientObjStore)
    .get(patient_uid)
    ?.logs.some(({ failed }) => failed)

function putNote(patient: PatientObj, note: PatientLog) {
  if (patient._loadState === 'NOT_FOUND') return
  const index = patient.logs.findIndex((log) => isSameNote(log, note))
  if (index < 0) patient.logs.push(note)
  else patient.logs[index] = note
}

/** Puts notes that a closed page could not send back on their cards, to be sent again. */
function restoreUnsent(root: Root) {
  for (const { uid, message: note } of unsent.all()) {
    const patient = PatientObjs(root.patientObjStore).get(uid, true)
    if (!patient.logs.some((log) => isSameNote(log, note))) putNote(patient, { ...note, failed: true })
  }
}

interface CardFiles {
  patient_uid: string
  media: AttachedMedia
}

const notes = { type: 'notes', limit: 100 } as const

/** Adds files to a card only once, also after a lost answer: their uids show whether they are there. */
const filesOnCard = (
  kind: string,
  arrived: (root: Root, patient_uid: string) => Promise<Envelope<unknown[]>>,
) => {
  const adding = once<CardFiles, null, true>({
    kind,
    mark: () => null,
    async find(root, { patient_uid, media }) {
      const { data, error } = await arrived(root, patient_uid)
      return { error, made: media.files?.every(({ file_uid }) => data?.includes(file_uid)) || undefined }
    },
    missing(root, { patient_uid }, made) {
      const name = processHtmlTags(root.knownPatient(patient_uid).fullName)
      return made ? undefined : `The files for the card of <b>${name}</b> did not arrive.`
    },
  })
  const add = (root: Root, patient_uid: string, media: AttachedMedia, send: () => Promise<Envelope>) =>
    adding.send(root, { patient_uid, media }, async (made) => (made ? {} : send()))
  return { add, tellOfLeft: adding.tellOfLeft }
}

const media = filesOnCard('card-files', async (root, patient_uid) => {
  const { data, error } = await root.wsApi('get-patient', { patient_uid: [patient_uid] })
  return { data: data?.[0]?.media?.map(({ file_uid }) => file_uid), error }
})

const recordings = filesOnCard('card-voice', async (root, patient_uid) => {
  const { data, error } = await root.wsApi('get-patient-logs', { patient_uid, opts: notes })
  return { data: data?.map(({ body }) => body.voiceNote?.file_uid), error }
})

/** Tells the user which notes and files a closed page could not send. Gives whether the server answered. */
export async function tellOfLeftNotes(root: Root): Promise<boolean> {
  const text = (name: string) => `Your note about ${name} was not added.`
  const answers = await Promise.all([
    media.tellOfLeft(root),
    recordings.tellOfLeft(root),
    unsent.tellOfLeft(root, text, async ({ uid, key }) => {
      const { error } = await root.getPatientLogs({ patient_uid: uid, opts: notes })
      return error ? undefined : unsent.all().some((one) => one.key === key)
    }),
  ])
  return !answers.includes(false)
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
      const place = { name: patient.fullName, path: `/patients/${patient_uid}` }
      unsent.keep(patient_uid, key, pending, { place })

      const adding = this.wsApi('add-patient-note', { patient_uid, note, key })
      unsent.during(this, patient_uid, key, adding)
      const reply = await adding
      // The stored note may have been pushed already, even if the answer was lost.
      const stored = patient.logs.find((log) => !log.pending && isSameNote(log, pending))
      if (stored || reply.data) unsent.forget(patient_uid, key)
      if (stored) return { data: stored }
      putNote(patient, reply.data ? { ...reply.data, key } : { ...pending, failed: true })
      return reply
    },

    async discardPatientNote(patient_uid, key) {
      const { error } = await this.getPatientLogs({ patient_uid, opts: notes })
      if (error) return { error }
      const { logs } = PatientObjs(this.patientObjStore).get(patient_uid, true)
      const index = logs.findIndex((log) => log.key === key)
      if (!logs[index]?.failed) return { data: logs[index] }
      logs.splice(index, 1)
      unsent.forget(patient_uid, key)
      return {}
    },

    editPatientNote: command('edit-patient-note', 'patient_uid', 'log_id', 'body'),

    async addPatientVoiceNote(patient_uid, [recording]) {
      return (
        refuseWithout(recording) ??
        recordings.add(this, patient_uid, { files: [recording!] }, () =>
          this.wsApi('add-patient-voice-note', { patient_uid, media: recording! }),
        )
      )
    },

    async getPatientLogs(payload) {
      const reply = await this.wsApi('get-patient-logs', payload)
      const { data = [] } = reply
      const patient = PatientObjs(this.patientObjStore).get(payload.patient_uid)
      for (const log of patient?.logs.filter((log) => log.pending && !isAwaited(log, data)) ?? [])
        putNote(
          patient!,
          data.find((stored) => isSameNote(stored, log))!,
        )
      return reply
    },

    addMediaPatient(patientUid, given) {
      return media.add(this, patientUid, given, () =>
        this.wsApi('add-patient-media', { patientUid, media: given }),
      )
    },

    removePatientMedia: command('remove-patient-media'),
  },
})
