import type { PatientLevel, PatientMedia, PatientObj } from '../../src/core/records/patients'
import type { Priority } from '../../src/core/records/priority'
import { addLog, emptyPatient, logChange, logCreation, providerOf } from './patient-records'
import { ward } from './patient-wards'
import { patients7B } from './patients-7b'
import { patientsElsewhere } from './patients-elsewhere'
import { personUid } from '../account/people'
import { uidOf } from '../uid'
import { workList } from '../teams/work-list'
import type { World } from '../world'

/** A person's access to the patient, and what they have read. */
export interface SeedSub {
  level: PatientLevel
  priority?: Priority
  notes?: string
  tags?: string[]
  archived?: boolean
  /** Whether there is something unread. */
  unread?: boolean
  /** The time until which the notes were read this morning, if not to the end. */
  notesRead?: string
}

export interface SeedPatient {
  card: Partial<PatientObj> & { first_name: string; last_name: string }
  /** By first name. */
  subs: Record<string, SeedSub>
  /** When the card was created or the patient was referred. */
  since: [daysAgo: number, time: string]
  /** Oldest first. */
  notes?: [author: string, daysAgo: number, time: string, text: string][]
  /** Uploaded this morning. `like` names the sample file with the content. */
  media?: { name: string; by: string; time: string; like?: string }[]
  /** A change of the card this morning, with the previous values. */
  changed?: { by: string; time: string; previous: Partial<PatientObj> }
  /** Teams in whose chat the card was shared, by the name in `team:renal`. */
  teams?: string[]
  /** Whether the card has the provider number of the primary carer. */
  hasProvider?: boolean
}

const firstNames = 'Agnes Bertram Clementine Dorian Eudora Florian Gwendolen Horatio Isolde Jasper'.split(' ')
const lastNames = 'Ashgrove Bellweather Corrigan Dunmore Eastlake Fairweather'.split(' ')
const reasons = [
  'Pulmonary embolism, six months of apixaban. Clinic in March.',
  'Sarcoidosis, lung function every half year.',
  'Obstructive sleep apnoea, mask fits at last.',
  'Nodule right upper lobe, next CT in a year.',
  'Bronchiectasis, rescue antibiotics at home.',
]

const pick = <T>(list: T[], index: number): T => list[index % list.length]!

/** Patients of the past half year, which fill many pages of a list. */
const formerPatients = Array.from({ length: 48 }, (_, index): SeedPatient => {
  const carer = pick(['amelia', 'priya', 'samir'], index)
  return {
    card: {
      first_name: pick(firstNames, index),
      last_name: pick(lastNames, Math.floor(index / 10) + index),
      dob: `${1931 + ((index * 17) % 70)}-0${1 + (index % 9)}-1${index % 10}`,
      gender: pick(['Female', 'Male', 'Female', 'Male', ''], index) || null,
      clinical_info: pick(reasons, index),
      priority: 'NORMAL',
    },
    subs: { [carer]: { level: 'PRIMARY' }, ...(carer !== 'amelia' && { amelia: { level: 'VIEW_EXTRA' } }) },
    since: [15 + index * 4, '10:40'],
  }
})

/** A patient with more notes than a card shows at once. */
const monitored: SeedPatient = {
  card: {
    first_name: 'Mabel',
    last_name: 'Thistlewood',
    dob: '1940-12-01',
    gender: 'Female',
    clinical_info: 'Heart failure and pneumonia, on high flow for two days.',
    medicalLocation: ward('High Dependency Unit'),
    priority: 'NORMAL',
  },
  subs: { amelia: { level: 'PRIMARY' }, dmitri: { level: 'VIEW_EXTRA' }, aroha: { level: 'VIEW_EXTRA' } },
  since: [10, '7:00'],
  notes: Array.from({ length: 160 }, (_, index) => [
    pick(['dmitri', 'aroha', 'amelia'], index),
    9 - Math.floor(index / 80),
    `${Math.floor((index % 80) / 4)}:${pick(['05', '20', '35', '50'], index)}`,
    `SpO₂ ${88 + (index % 8)} %, respiratory rate ${26 - (index % 9)}, flow ${50 - Math.floor(index / 8)} L.`,
  ]),
}

/** Patients of the cases in the work list. The team that has the case may open the card. */
const byCase = [...new Set(workList.map(({ patient }) => patient))].flatMap((name, index): SeedPatient[] => {
  const [first_name = '', last_name = ''] = name.split(' ')
  if (!last_name || first_name === 'Ines') return []
  const carer = pick(['tom', 'priya', 'joseph', 'hana'], index)
  const dob = `19${40 + index * 3}-0${1 + (index % 9)}-21`
  const clinical_info = 'Seen by the outreach team.'
  return [
    {
      card: { first_name, last_name, dob, clinical_info, medicalLocation: ward('Ward 5C Renal') },
      subs: { [carer]: { level: 'PRIMARY' } },
      since: [3, '11:00'],
    },
  ]
})

const sampleFor = { jpg: 'image/jpeg', pdf: 'application/pdf' }

function addPatient(world: World, seed: SeedPatient) {
  const { card, subs, since, notes = [], media = [], teams = [], changed, hasProvider } = seed
  const patient_uid = uidOf(`patient:${card.first_name}-${card.last_name}`.toLowerCase())
  const carer = personUid(Object.keys(subs)[0]!)
  const patient = emptyPatient(patient_uid, carer, { ...card })
  const now = world.now()

  patient.subs = Object.entries(subs).map(([name, sub]) => {
    const { level, unread, tags = [], archived, priority, notes, notesRead } = sub
    const read = unread ? 0 : now
    return {
      user_uid: personUid(name),
      level,
      level_since: world.at(...since),
      last_read: read,
      last_log_read: notesRead ? world.at(0, notesRead) : read,
      archived,
      tags,
      meta: priority && { priority, notes },
    }
  })
  patient.shared_with_teams = teams.map((name) => uidOf(`team:${name}`))
  if (hasProvider)
    patient.card.provider = providerOf(world, carer, world.personDetails.get(carer)!.locations[0])

  patient.media = media.map(({ name, by, time, like = name }): PatientMedia => {
    const file_uid = uidOf(`file:${name}`)
    world.media.set(`media/${file_uid}`, world.media.get(`media/${uidOf(`file:${like}`)}`)!)
    const date_added = world.at(0, time)
    const mime = sampleFor[name.split('.').at(-1) as keyof typeof sampleFor]
    const user_uid = personUid(by)
    return { file_uid, name, mime, bucket: patient_uid, user_uid, date_added, date_created: date_added }
  })

  logCreation(world, patient, { timestamp: world.at(...since) })
  for (const [author, daysAgo, time, note] of notes) {
    const user_uid = personUid(author)
    const timestamp = world.at(daysAgo, time)
    addLog(world, patient, user_uid, { log_level: 'is-note', user_uid, body: { note }, timestamp })
  }
  if (changed) {
    const { by, time, previous } = changed
    const updated = Object.fromEntries(Object.keys(previous).map((field) => [field, card[field as 'dob']]))
    logChange(world, patient, personUid(by), updated, previous, world.at(0, time))
  }
  world.patients.set(patient_uid, patient)
}

export function seedPatients(world: World): void {
  world.patients = new Map()
  for (const seed of [...patients7B, ...patientsElsewhere, ...byCase, monitored, ...formerPatients])
    addPatient(world, seed)
}
