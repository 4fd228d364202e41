import { dayOf } from '../dates'
import type { Identifier } from './identifiers'
import type { LoadState, PlaceLabel } from './people'
import { joinNames } from './people'
import type { Priority } from './priority'
import { Upsertable } from './upsertable'

/** What a person may do with a patient's record. */
export const validLevels = [
  'VIEW_EXTRA_PENDING',
  'PRIMARY',
  'PENDING_HANDOVER',
  'VIEW_ONLY',
  'VIEW_EXTRA',
  'PENDING_REFERRAL',
  'PENDING_VIEW',
  'READ_ONLY',
  'REMOVED',
] as const

export type PatientLevel = (typeof validLevels)[number]

export const normalisePatientLevel = (level: unknown): PatientLevel | undefined =>
  validLevels.find((valid) => valid === level)

export interface PatientSub {
  user_uid: string
  level: PatientLevel
  previous_level?: PatientLevel | null
  level_since?: number
  /** Priority and notes of the referral or handover. */
  meta?: { priority?: Priority; notes?: string | null }
  last_read?: number
  last_log_read?: number
  deactivated?: boolean
  archived?: boolean
  location_label?: string
}

/**
 * Gives the open referrals and handovers of a patient: the one sent to the viewer and, if the viewer is the
 * primary carer, those sent to others. Deactivated people do not count.
 */
export function pendingCare({ subs = [], level }: { subs?: PatientSub[]; level?: PatientLevel | '' | null }) {
  const askedFor = (wanted: PatientLevel) =>
    level === 'PRIMARY' ? subs.filter((sub) => sub.level === wanted && !sub.deactivated) : []
  const inbound = level === 'PENDING_REFERRAL' || level === 'PENDING_HANDOVER' ? level : null
  const referrals = askedFor('PENDING_REFERRAL')
  const handovers = askedFor('PENDING_HANDOVER')
  return { inbound, referrals, handovers, any: !!inbound || referrals.length + handovers.length > 0 }
}

/** A stored file on the patient's card. */
export interface PatientMedia {
  file_uid: string
  bucket?: string
  name?: string
  mime?: string
  meta?: Record<string, unknown>
  note?: string | null
  /** Who uploaded it. */
  user_uid?: string
  date_added?: number
  date_created?: number
  removed?: boolean
}

export type PatientLogLevel = 'is-note' | 'is-media' | 'is-voice' | 'is-update' | 'is-user' | 'no-update'

/** A note of a user, or an entry of the activity log. */
export interface PatientLog {
  /** The `key` until the server has confirmed the note. */
  log_id: number
  log_level?: PatientLogLevel
  /** Given for notes only. */
  user_uid?: string
  timestamp: number
  body: {
    note?: string
    voiceNote?: { mime?: string; bucket?: string; file_uid?: string }
    /** The changed fields with their new values; older entries have them in `details`. */
    updated?: Record<string, unknown>
    details?: Record<string, unknown>
    previous?: Record<string, unknown>
  }
  media?: PatientMedia[]
  history?: unknown[]
  patient_uid?: string
  /** The client's id for a note that it sent: the time of sending in epoch milliseconds. */
  key?: number
  /** Not confirmed by the server. */
  pending?: boolean
  /** Sending has failed; the note can be sent again with the same `key`. */
  failed?: boolean
}

/** One of the user's places of work with a provider number, as shown on a patient's card. */
export interface PatientProvider {
  mloc_uid?: string
  provider_no?: string | null
  label?: string
  /** The number and the place in one text. */
  text?: string
  /** Printouts take the place from the last brackets of this text. */
  fullLocationLabel?: string
}

/** What the patient list shows of a patient. */
export interface PatientSkel {
  patient_uid: string
  _clinical_info_trim: string | null
  _isInOrOutBound: boolean
  _logRead: boolean
  _name: string | null
  _primaryCarer: string | null
  _read: boolean
  _s: string
  _status: string | null
  _unreadTypes: PatientLogLevel[]
  archived: boolean | null
  case_keys: string[]
  isPrimary: boolean
  lastTouch: number
  last_log_read: number
  last_read: number
  last_sub_read: number
  last_update: number
  last_update_to_read: number
  level: PatientLevel | null
  locked: boolean | null
  priority: Priority | null
  tags: string[]
}

export const PatientSkels = Upsertable<PatientSkel, 'patient_uid'>('patient_uid', {
  _clinical_info_trim: null,
  _isInOrOutBound: false,
  _logRead: false,
  _name: null,
  _primaryCarer: null,
  _read: false,
  _s: '',
  _status: null,
  _unreadTypes: [],
  archived: null,
  case_keys: [],
  isPrimary: false,
  lastTouch: 0,
  last_log_read: 0,
  last_read: 0,
  last_sub_read: 0,
  last_update: 0,
  last_update_to_read: 0,
  level: null,
  locked: null,
  priority: null,
  tags: [],
})

export interface PatientObj {
  patient_uid: string
  _loadState: LoadState
  _name: string | null
  access_via_case: string[]
  address_street: string | null
  archived: boolean | null
  case_keys: string[]
  clinical_info: string | null
  clinical_properties: Record<string, string>
  contact_phone: string | null
  creator_uid: string | null
  date_created: number | null
  /** A local day, without a time. */
  dob: string | null
  first_logs: PatientLog[]
  first_name: string
  last_name: string
  fullName: string
  gender: string | null
  identifiers: Identifier[] | null
  isInBound: boolean | null
  isOutBound: boolean | null
  isPrimary: boolean | null
  lastTouch: number | null
  /** When the user last read the notes. */
  last_log_read?: number | null
  last_read: number | null
  last_update: number
  last_update_to_read: number | null
  level: PatientLevel | ''
  level_meta: PatientSub['meta'] | null
  level_since: number | null
  locked: boolean | null
  logs: PatientLog[]
  media: PatientMedia[]
  medicalLocation: PlaceLabel | null
  /** Rows of a table, by its name. */
  medical_properties: Record<string, Record<string, unknown>[]>
  mobile_phone: string | null
  /** The members of the organisation may see the card. */
  org_available?: boolean | null
  org_uid: string | null
  patient_id?: string | null
  primaryCarer: string | null
  priority: Priority | null
  provider: PatientProvider | null
  readonlyIdentifiers: { label: string; value: Record<string, unknown> }[] | null
  read: boolean | null
  shared_with_teams: string[]
  status: string | null
  subs: PatientSub[]
  suburbPostcode: PlaceLabel | null
  tags: string[]
  timestamp: number | null
  work_phone: string | null
}

/**
 * Which fields of a patient may appear in traces and error reports. Those that identify the patient or
 * describe their health are hidden; records in a plain field are checked in turn.
 */
export const patientPrivacy = {
  patient_uid: 'plain',
  _loadState: 'plain',
  _name: 'hidden',
  access_via_case: 'plain',
  address_street: 'hidden',
  archived: 'plain',
  case_keys: 'plain',
  clinical_info: 'hidden',
  clinical_properties: 'hidden',
  contact_phone: 'hidden',
  creator_uid: 'plain',
  date_created: 'plain',
  dob: 'hidden',
  first_logs: 'plain',
  first_name: 'hidden',
  last_name: 'hidden',
  fullName: 'hidden',
  gender: 'hidden',
  identifiers: 'hidden',
  isInBound: 'plain',
  isOutBound: 'plain',
  isPrimary: 'plain',
  lastTouch: 'plain',
  last_log_read: 'plain',
  last_read: 'plain',
  last_update: 'plain',
  last_update_to_read: 'plain',
  level: 'plain',
  level_meta: 'plain',
  level_since: 'plain',
  locked: 'plain',
  logs: 'plain',
  media: 'plain',
  medicalLocation: 'hidden',
  medical_properties: 'hidden',
  mobile_phone: 'hidden',
  org_available: 'plain',
  org_uid: 'plain',
  patient_id: 'hidden',
  primaryCarer: 'plain',
  priority: 'plain',
  provider: 'plain',
  readonlyIdentifiers: 'hidden',
  read: 'plain',
  shared_with_teams: 'plain',
  status: 'plain',
  subs: 'plain',
  suburbPostcode: 'hidden',
  tags: 'hidden',
  timestamp: 'plain',
  work_phone: 'hidden',
} as const satisfies Record<keyof PatientObj, 'plain' | 'hidden'>

export const PatientObjs = Upsertable<PatientObj, 'patient_uid'>(
  'patient_uid',
  {
    _loadState: 'LOAD',
    _name: null,
    access_via_case: [],
    address_street: null,
    archived: null,
    case_keys: [],
    clinical_info: null,
    clinical_properties: {},
    contact_phone: null,
    creator_uid: null,
    date_created: null,
    dob: null,
    first_logs: [],
    first_name: '',
    last_name: '',
    fullName: '',
    gender: null,
    identifiers: null,
    isInBound: null,
    isOutBound: null,
    isPrimary: null,
    lastTouch: null,
    last_read: null,
    last_update: 0,
    last_update_to_read: null,
    level: '',
    level_meta: null,
    level_since: null,
    locked: null,
    logs: [],
    media: [],
    medicalLocation: null,
    medical_properties: {},
    mobile_phone: null,
    org_uid: null,
    primaryCarer: null,
    priority: null,
    provider: null,
    readonlyIdentifiers: null,
    read: null,
    shared_with_teams: [],
    status: null,
    subs: [],
    suburbPostcode: null,
    tags: [],
    timestamp: null,
    work_phone: null,
  },
  (patient) => ({
    ...patient,
    ...(patient.dob && { dob: dayOf(patient.dob) }),
    fullName: joinNames(patient.first_name, patient.last_name),
  }),
)
