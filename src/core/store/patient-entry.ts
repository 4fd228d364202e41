import type { PatientRecord } from '../protocol/patients'
import type { PatientLevel, PatientSkel } from '../records/patients'
import { pendingCare } from '../records/patients'
import { unique } from '../list'
import type { Root } from '../root'
import { beginningOf } from '../text'

/** The latest of some times; missing ones do not count. */
const latest = (...times: unknown[]): number =>
  times.reduce<number>((max, time) => Math.max(max, Number(time) || 0), 0)

export const patientName = (patient: PatientRecord): string =>
  `${patient.first_name ?? ''} ${patient.last_name ?? ''}`

/** The patient's id or first identifier, which tells twins apart. */
export function patientNumber({
  patient_id,
  identifiers,
}: Pick<PatientRecord, 'patient_id' | 'identifiers'>): string | null {
  const texts = (identifiers ?? []).flatMap(({ value }) => (typeof value === 'string' ? value : []))
  return patient_id || texts[0] || null
}

/** A name that tells the patient from others of the same name. */
export const patientLabel = (root: Root, patient_uid: string, name?: string | null): string =>
  [name, root.marksOfNamesakes.get(patient_uid)].filter(Boolean).join(', ')

/** The patient's entry in the list, with the fields that it shows, sorts and filters by. */
export function patientEntry(patient: PatientRecord, level: PatientLevel): PatientSkel {
  const { medicalLocation: place, clinical_info } = patient
  // The server may send null instead of an empty list.
  const subs = patient.subs ?? []
  const logs = patient.logs ?? []
  const isPrimary = level === 'PRIMARY'
  const { inbound, referrals, handovers, any } = pendingCare({ subs, level })
  const outbound = referrals.length ? 'OUTBOUND_REFERRAL' : handovers.length ? 'OUTBOUND_HANDOVER' : null
  const lastRead = latest(patient.last_read)
  const lastLogRead = latest(patient.last_log_read)
  const read = lastRead >= latest(patient.last_update_to_read)
  const newestNote = latest(...logs.filter((log) => log.log_level === 'is-note').map((log) => log.timestamp))
  const placeText = place?.label ? [place.label, place.suburb, place.state].join(' ') : ''

  return {
    patient_uid: patient.patient_uid,
    level,
    archived: patient.archived ?? null,
    case_keys: patient.case_keys ?? [],
    locked: patient.locked ?? null,
    priority: patient.priority ?? null,
    tags: patient.tags ?? [],
    last_read: lastRead,
    last_log_read: lastLogRead,
    last_update: latest(patient.last_update),
    last_update_to_read: latest(patient.last_update_to_read, patient.level_since),
    isPrimary,
    lastTouch: latest(
      patient.date_created,
      lastRead,
      lastLogRead,
      patient.last_update,
      patient.last_update_to_read,
      patient.level_since,
      patient.timestamp,
      ...subs.flatMap((sub) => [sub.level_since, sub.last_read]),
    ),
    last_sub_read: Math.trunc(latest(...subs.map((sub) => sub.last_read))),
    _isInOrOutBound: any,
    _status: inbound ?? outbound ?? level,
    _primaryCarer: subs.find((sub) => sub.level === 'PRIMARY')?.user_uid ?? null,
    _name: patientName(patient),
    _s: [patientName(patient), clinical_info ?? '', placeText].join(' '),
    _clinical_info_trim: beginningOf(clinical_info ?? '', 110) || null,
    _read: read,
    _logRead: lastLogRead >= newestNote,
    _unreadTypes: read
      ? []
      : unique(logs.flatMap((log) => (log.log_level && log.timestamp > lastRead ? [log.log_level] : []))),
  }
}
