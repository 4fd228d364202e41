import type { FileObj } from '../records/files'
import type { AttachedMedia } from '../records/messages'
import type { PatientLog, PatientObj, PatientProvider } from '../records/patients'
import type { Priority } from '../records/priority'
import type { BareRequest, Request } from './envelope'

/** A patient as the server sends it: complete, as far as the receiver's level allows. */
export type PatientRecord = Partial<PatientObj> & { patient_uid: string }

/** Where the next page of a patient list begins. */
export interface PatientCursor {
  patient_uid: string
  last_update_to_read_timestamp: number
  last_update_timestamp: number
}

export interface PatientFilters {
  archived?: boolean
  isPending?: boolean
  ownedByUser?: boolean
  isHandover?: boolean
  isReferral?: boolean
  unread?: boolean
  tag?: string
  searchString?: string
  olderThan?: Partial<PatientCursor>
}

/** A page of the user's patients, or one of them. */
export type PatientsQuery = { filters: PatientFilters } | { patient_uid: string }

export type PatientReadType = 'card' | 'log'

interface OnePatient {
  patient_uid: string
}

type SomePatients = OnePatient | { patient_uids: string[] }

interface WithNotes {
  notes?: string | null
  priority: Priority
}

export interface Referral extends WithNotes {
  user_uids: string[]
  provider?: PatientProvider | null
}

export interface Handover extends WithNotes {
  user_uid: string
}

/** `appendNote` is added to the log entry about the creation. */
export type NewPatientCard = Partial<PatientObj> & { appendNote?: string }

export interface PatientRequests {
  'my-patients': Request<PatientsQuery, PatientRecord[]>
  'get-patient': Request<{ patient_uid: string[] }, PatientRecord[]>
  'create-patient': Request<NewPatientCard, OnePatient>
  'update-patient': Request<OnePatient & { patientObj: Partial<PatientObj> }>
  'copy-patient': Request<OnePatient>
  /** Without an organisation, the patient's own is used. */
  'update-patient-org': Request<OnePatient & { org_uid?: string | null; org_available?: boolean | null }>
  'mark-patient-read': Request<{ patient_uids: string[]; readType?: PatientReadType }>
  'patient-archive': Request<SomePatients>
  'patient-restore': Request<SomePatients>

  'my-patients-tags': BareRequest<void, string[]>
  'patient-add-tag': Request<OnePatient & { tag: string }>
  'patient-remove-tag': Request<OnePatient & { tag: string }>
  'patients-delete-tag': Request<{ tag: string }>

  'add-patient-media': Request<{ patientUid: string; media: AttachedMedia }>
  'remove-patient-media': Request<{ patientUid: string; file_uid: string }>
  /** People who are mentioned gain access to the card. */
  'add-patient-note': Request<OnePatient & { note: string; key?: number }, PatientLog>
  'edit-patient-note': Request<OnePatient & { log_id: number; body: PatientLog['body'] }>
  'add-patient-voice-note': Request<OnePatient & { media: Partial<FileObj> }>
  /** Newest first. */
  'get-patient-logs': Request<
    OnePatient & { opts: { limit?: number; type?: 'notes' | 'logs'; beforeLogId?: number } },
    PatientLog[]
  >

  'patient-subscribe': Request<OnePatient>
  'patient-unsubscribe': Request<OnePatient>
  'patient-unsubscribe-kick': Request<OnePatient & { user_uid: string }>
  'patient-grant-access': Request<OnePatient & { user_uid: string }>
  'patient-remove-team': Request<OnePatient & { team_uid: string }>

  'refer-patient': Request<OnePatient & { referralObj: Referral }>
  'edit-refer-patient': Request<OnePatient & { referralObj: Referral }>
  'cancel-refer-patient': Request<OnePatient>
  'accept-refer-patient': Request<OnePatient>
  'decline-refer-patient': Request<OnePatient>
  'handover-patient': Request<OnePatient & { handoverObj: Handover }>
  'edit-handover-patient': Request<OnePatient & { handoverObj: Handover }>
  'cancel-handover-patient': Request<OnePatient>
  'accept-handover-patient': Request<OnePatient>
  'decline-handover-patient': Request<OnePatient>
}

export interface PatientPushes {
  'patient-push': PatientRecord | PatientRecord[]
  /** Uids of patients whose records the user may now see only in part, or not at all. */
  'patient-retract': string | string[]
  'updated-patient-note': PatientLog & { patient_uid: string }
}
