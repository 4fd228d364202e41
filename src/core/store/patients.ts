import { command } from '../command'
import { formatCompactDate } from '../dates'
import { unique } from '../list'
import { LookUp } from '../look-up'
import type { LoadStates, Page } from '../paged-list'
import { loadPage, pageOf } from '../paged-list'
import { perRoot, perUser, stayAt } from '../per-root'
import { insist } from '../persevere'
import { persist } from '../persist'
import { isSame } from '../plain'
import type { Envelope, PushHandlers } from '../protocol'
import type {
  PatientCursor,
  PatientPushes,
  PatientReadType,
  PatientRecord,
  PatientsQuery,
} from '../protocol/patients'
import type { PatientLevel, PatientObj, PatientSkel } from '../records/patients'
import { normalisePatientLevel, PatientObjs, PatientSkels } from '../records/patients'
import type { Root } from '../root'
import { askFor } from '../pushed'
import { rootMixin } from '../root-mixin'
import { wordsOf } from '../text'
import type { PatientCareStore } from './patient-care'
import { _patientCare } from './patient-care'
import { patientEntry, patientName, patientNumber } from './patient-entry'
import type { PatientNotesStore } from './patient-notes'
import { _patientNotes, withUnconfirmedNotes } from './patient-notes'

interface PatientRecordsStore extends PushHandlers<PatientPushes> {
  patientObjStore: PatientObj[]
  /** What the patient list shows of the user's patients. */
  myPatientSkelStore: PatientSkel[]
  myPatientsTags: string[]
  /** Milliseconds without a change after which a patient counts as dormant. */
  patientDormantAfterMS: number
  patientsLoadStates: LoadStates<PatientCursor>

  /** Newest first. */
  myPatientsSkel: PatientSkel[]
  myDormantPatients: PatientSkel[]
  /** By uid, for patients who share a name: the birthday, and the number if that is the same too. */
  marksOfNamesakes: Map<string, string>
  onlyKnownPatientTags: string[]
  /** The tags of the user's own patients that are not archived. */
  onlyKnownActivePatientTags: string[]
  /** The user's tags and the two default ones. */
  knownPatientTags: string[]

  /** Stores whole patients. One without a level is removed, because the user's access has ended. */
  pushPatient(patients: PatientRecord | PatientRecord[]): void
  /** One page of the user's patients. A page that was loaded before is not asked for again unless forced. */
  getMyPatients(query: PatientsQuery, options?: { forceFetch?: boolean }): Promise<Page<PatientCursor>>
  getMyPatientsTags(): Promise<void>
  /** The record at once; its fields follow when the server answers. */
  knownPatient(patient_uid: string, refreshReadOnly?: boolean): PatientObj
  /** Asks for these patients in any case and settles when the answer is stored, with whether one came. */
  syncKnownPatients(uids: string | string[]): Promise<boolean>
  /** Sends equal marks once, 500 ms after the last one. */
  markPatientRead(patient_uid: string, readType: PatientReadType): void
  markPatientsRead(patient_uids: string[], readType?: PatientReadType): Promise<Envelope>
  /** These three change the list of tags at once. */
  patientAddTag(tagging: { tag: string; patient_uid: string }): Promise<Envelope>
  patientRemoveTag(tagging: { tag: string; patient_uid: string }): Promise<Envelope>
  patientsDeleteTag(payload: { tag: string }): Promise<Envelope>
}

/** The patients that the user may see, and all actions on them. */
export interface PatientsStore extends PatientRecordsStore, PatientNotesStore, PatientCareStore {}

const hundredDays = 100 * 24 * 60 * 60 * 1000
const defaultTags = ['Review Later', 'My Interesting Cases']

/** Words that the patient routes put in the place of a uid. */
const routeWords = ['new', 'submit']

/** Removes all data of a patient but the uid, because the user's access has ended. */
function forget(root: Root, uid: string, level: PatientLevel | '' = '') {
  PatientSkels(root.myPatientSkelStore).remove(uid)
  const patients = PatientObjs(root.patientObjStore)
  const known = patients.get(uid)
  if (!known || (known._loadState === 'NOT_FOUND' && known.level === level)) return
  const fields = known as unknown as Record<string, unknown>
  for (const field of Object.keys(fields)) if (field !== 'patient_uid') delete fields[field]
  Object.assign(patients.reset(uid), { level, _loadState: 'NOT_FOUND' })
}

/** Stores patients. Those only looked up (`fetched`) are not added to the list: they may be a colleague's. */
function store(root: Root, received: PatientRecord[], { fetched }: { fetched: boolean }) {
  const patients = PatientObjs(root.patientObjStore)
  const entries = PatientSkels(root.myPatientSkelStore)
  const newPatients: Partial<PatientObj>[] = []
  const newEntries: PatientSkel[] = []
  for (const patient of received) {
    if (!patient?.patient_uid) {
      console.warn('Can not push patient')
      continue
    }
    const uid = patient.patient_uid
    const level = normalisePatientLevel(patient.level)
    if (!level || level === 'REMOVED') {
      forget(root, uid, level)
      continue
    }
    const known = patients.get(uid)
    newPatients.push({
      ...patient,
      level,
      _name: patientName(patient),
      ...(patient.logs && { logs: withUnconfirmedNotes(patient.logs, known?.logs) }),
      ...((fetched || known?._loadState === 'NOT_FOUND') && { _loadState: 'OK' }),
    })
    if (!fetched || entries.has(uid)) newEntries.push(patientEntry(patient, level))
  }
  patients.upsert(newPatients, 'COMPARE')
  entries.upsert(newEntries, 'COMPARE')
}

const lookUp = perUser(
  (root) =>
    new LookUp(root, async (uids) => {
      const answer = await askFor(root, 'patient', () => root.wsApi('get-patient', { patient_uid: uids }))
      const { data } = answer.reply
      if (!data) return uids
      await answer.store((patients) => store(root, patients, { fetched: true }))
      const found = new Set(data.map((patient) => patient.patient_uid))
      for (const uid of uids) if (!found.has(uid) && !answer.isOvertaken(uid)) forget(root, uid)
      // Loaded again, because even a push of the whole patient may contain less than the card.
      void root.syncKnownPatients(uids.filter(answer.isOvertaken))
      return []
    }),
)

/** Reloads the list of tags after a refusal, because it already shows the change. */
async function orReloadTags(root: Root, request: Promise<Envelope>): Promise<Envelope> {
  const reply = await request
  if (reply.error) void root.getMyPatientsTags()
  return reply
}

/** Read-only patients whose refresh is on its way. */
const refreshing = perRoot(() => new Set<string>())

const readMarks = perRoot(() => new Map<string, ReturnType<typeof setTimeout>>())

export const _patients = rootMixin<PatientRecordsStore>()({
  mixins: [_patientNotes, _patientCare],

  ofPage: () => ({ patientDormantAfterMS: persist.getItem('patientDormantAfterMS', hundredDays) }),
  ofUser: () => ({
    patientObjStore: [],
    myPatientSkelStore: [],
    myPatientsTags: [],
    patientsLoadStates: {},
  }),

  computed: {
    myPatientsSkel() {
      return this.myPatientSkelStore
        .filter((entry) => entry.level !== 'REMOVED')
        .map((entry) => ({ entry, time: entry.last_update_to_read || entry.last_update }))
        .sort((a, b) => b.time - a.time)
        .map(({ entry }) => entry)
    },
    myDormantPatients() {
      const limit = Date.now() - this.patientDormantAfterMS
      return this.myPatientsSkel.filter(
        (entry) => !entry.archived && !entry._isInOrOutBound && entry.last_update <= limit,
      )
    },
    marksOfNamesakes() {
      const byName = new Map<string, PatientObj[]>()
      for (const patient of this.patientObjStore) {
        const name = wordsOf(patient._name).join(' ')
        byName.set(name, [...(byName.get(name) ?? []), patient])
      }
      const markOf = (patient: PatientObj, namesakes: PatientObj[]) => {
        const hasTwin = namesakes.filter(({ dob }) => dob === patient.dob).length > 1
        return [formatCompactDate(patient.dob), hasTwin && patientNumber(patient)].filter(Boolean).join(', ')
      }
      return new Map(
        [...byName.values()]
          .filter(({ length }) => length > 1)
          .flatMap((namesakes) => namesakes.map((one) => [one.patient_uid, markOf(one, namesakes)])),
      )
    },
    onlyKnownPatientTags() {
      return unique(this.myPatientsTags).sort()
    },
    onlyKnownActivePatientTags() {
      const active = this.myPatientsSkel.filter((entry) => entry.isPrimary && !entry.archived)
      const used = new Set(active.flatMap((entry) => entry.tags))
      return this.onlyKnownPatientTags.filter((tag) => used.has(tag))
    },
    knownPatientTags() {
      return unique([...this.myPatientsTags, ...defaultTags]).sort()
    },
  },

  created() {
    this.when(this, 'connected', () => {
      // Pages from before the connection was lost may have missed changes.
      this.patientsLoadStates = {}
      lookUp(this).retry((uid) => PatientObjs(this.patientObjStore).get(uid)?._loadState !== 'OK')
    })
  },

  methods: {
    pushPatient(patients) {
      store(this, [patients].flat(), { fetched: false })
    },

    getMyPatients(query, { forceFetch = false } = {}) {
      const load = async (): Promise<Page<PatientCursor>> => {
        const answer = await askFor(this, 'patient', () => this.wsApi('my-patients', query))
        const { reply, store, partly } = answer
        // A patient of whom only parts were pushed would be missing from the list.
        if (partly(reply.data ?? []).length) return load()
        if (!reply.error) {
          await store((patients) => this.pushPatient(patients))
          this.wsCompleted('my-patients')
        }
        return pageOf(
          reply,
          (patient) => patient.patient_uid,
          (last): PatientCursor => ({
            patient_uid: last.patient_uid,
            last_update_to_read_timestamp: last.last_update_to_read ?? 0,
            last_update_timestamp: last.last_update ?? 0,
          }),
        )
      }
      return 'patient_uid' in query ? load() : loadPage(this.patientsLoadStates, query, load, forceFetch)
    },

    async getMyPatientsTags() {
      const isHere = stayAt(this)
      await insist(async () => {
        const reply = await this.wsApi('my-patients-tags')
        if (!Array.isArray(reply)) return false
        if (isHere()) this.myPatientsTags = reply
        return true
      }, isHere)
      this.wsCompleted('my-patients-tags')
    },

    knownPatient(patient_uid, refreshReadOnly) {
      const patient = PatientObjs(this.patientObjStore).get(patient_uid, true)
      const underway = refreshing(this)
      // Asks once on each connection, because the patient may have changed while it was lost.
      lookUp(this).want(patient_uid)
      if (refreshReadOnly && patient.level === 'READ_ONLY' && !underway.has(patient_uid)) {
        underway.add(patient_uid)
        void this.syncKnownPatients(patient_uid).finally(() => underway.delete(patient_uid))
      }
      return patient
    },

    syncKnownPatients(uids) {
      return lookUp(this).load([uids].flat().filter(Boolean))
    },

    markPatientRead(patient_uid, readType) {
      if (routeWords.includes(patient_uid)) return
      const marks = readMarks(this)
      const mark = `${patient_uid}:${readType}`
      clearTimeout(marks.get(mark))
      const send = () => {
        marks.delete(mark)
        void this.wsApi('mark-patient-read', { patient_uids: [patient_uid], readType }, true)
      }
      marks.set(mark, setTimeout(send, 500))
    },

    markPatientsRead: command('mark-patient-read', 'patient_uids', 'readType'),

    patientAddTag(tagging) {
      if (!this.myPatientsTags.includes(tagging.tag)) this.myPatientsTags.push(tagging.tag)
      return orReloadTags(this, this.wsApi('patient-add-tag', tagging))
    },

    patientRemoveTag(tagging) {
      const usedElsewhere = this.myPatientSkelStore.some(
        (entry) => entry.patient_uid !== tagging.patient_uid && entry.tags.includes(tagging.tag),
      )
      if (!usedElsewhere) this.myPatientsTags = this.myPatientsTags.filter((tag) => tag !== tagging.tag)
      return orReloadTags(this, this.wsApi('patient-remove-tag', tagging))
    },

    patientsDeleteTag(payload) {
      this.myPatientsTags = this.myPatientsTags.filter((tag) => tag !== payload.tag)
      return orReloadTags(this, this.wsApi('patients-delete-tag', payload))
    },

    'on-patient-push'(patients) {
      const entries = PatientSkels(this.myPatientSkelStore)
      const isRetagged = [patients]
        .flat()
        .some(({ patient_uid, tags }) => tags && !isSame(tags, entries.get(patient_uid)?.tags ?? []))
      this.pushPatient(patients)
      if (isRetagged) void this.getMyPatientsTags()
    },

    'on-patient-retract'(uids) {
      void this.syncKnownPatients(uids)
    },

    'on-updated-patient-note'(note) {
      const logs = PatientObjs(this.patientObjStore).get(note.patient_uid)?.logs ?? []
      const index = logs.findIndex((log) => log.log_id === note.log_id)
      if (index >= 0) logs[index] = note
      this.trigger('updated-patient-note', note)
    },
  },
})
