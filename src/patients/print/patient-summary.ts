import { formatCompactDate, formatDateTimeBasic } from '@/core/dates'
import { isOutOfSight } from '@/core/records/cases'
import type { Identifier } from '@/core/records/identifiers'
import type { PatientLog, PatientObj } from '@/core/records/patients'
import type { LoadState } from '@/core/records/people'
import type { Root } from '@/core/root'
import { fullCaseNumber } from '@/core/records/case-label'
import type { PrintMediaEntry } from '@/shared/print/print-media'
import { loadNames, mediaForPrint } from '@/shared/print/print-media'
import type { PrintSelection } from '@/shared/print/PrintOptions.vue'
import { factRows } from '../facts'
import { plainValue } from '../card/identifier-value'

export interface PrintedLog {
  author?: string
  time: string
  text: string
}

export interface PatientSummary {
  facts: [label: string, value: string][]
  identifiers: [label: string, value: string][]
  cases: { subject: string | null; display: string }[]
  clinicalInfo: string
  creatorUid: string | null
  carer: [label: string, value: string][]
  notes: PrintedLog[]
  media: PrintMediaEntry[]
  activity: PrintedLog[]
}

/**
 * Gives the heading of each sheet: name, date of birth and an identifier, because sheets get separated and
 * twins share their birthday.
 */
export function sheetHead({ fullName, dob, identifiers, patient_id }: PatientObj): string {
  const all = [...(identifiers ?? []), { label: 'Patient ID', value: patient_id ?? '' }]
  const first = all.find(({ value }) => plainValue(value))
  const number = first && `${first.label || 'ID'}: ${plainValue(first.value)}`
  return [fullName, formatCompactDate(dob), number].filter(Boolean).join(', ')
}

const given = (rows: [label: string, value: string | null | undefined][]) =>
  rows.filter((row): row is [string, string] => !!row[1])

const noteText = ({ body }: PatientLog) => (body.voiceNote ? 'Voice note' : (body.note ?? ''))

/**
 * Loads all notes or log entries, oldest first. Throws an error if they cannot be loaded, so that no print is
 * incomplete.
 */
async function logsOf(root: Root, patient_uid: string, type: 'notes' | 'logs'): Promise<PatientLog[]> {
  const { data, error } = await root.getPatientLogs({ patient_uid, opts: { limit: 1_000_000, type } })
  if (!data) throw new Error(error ?? 'The notes could not be loaded, nothing was printed.')
  return [...data].reverse()
}

/** Throws an error if a record has not loaded, because its summary would say "No clinical information". */
function requireLoaded({ _loadState }: { _loadState: LoadState }) {
  if (_loadState === 'LOAD') throw new Error('Not everything could be loaded, nothing was printed.')
}

/** Gives the content of a summary. Throws an error if a part cannot be loaded. */
export async function summarise(
  root: Root,
  patient: PatientObj,
  options: Partial<PrintSelection> | null,
): Promise<PatientSummary> {
  if (patient._loadState === 'LOAD') await root.syncKnownPatients(patient.patient_uid)
  requireLoaded(patient)
  const { patient_uid, creator_uid } = patient

  // `knownCase` creates the records, because only existing records are marked as not found.
  const known = root.knownCase(patient.case_keys)
  await root.getKnownCase(patient.case_keys)
  known.forEach(requireLoaded)
  const cases = known.filter((one) => one.case_id && !isOutOfSight(one, root.userObj.user_uid))
  await root.getKnownTeams(cases.flatMap(({ team_uid }) => team_uid ?? []))

  const notes = (options?.notes ? await logsOf(root, patient_uid, 'notes') : []).map((log) => ({
    author: `{user_uid:${log.user_uid}}`,
    time: formatDateTimeBasic(log.timestamp),
    text: noteText(log),
  }))
  const media = options?.media ? await mediaForPrint(root, patient.media, patient_uid) : []
  const activity = (options?.activity ? await logsOf(root, patient_uid, 'logs') : [])
    .filter((log) => !log.media && !log.user_uid)
    .map((log) => ({ time: formatDateTimeBasic(log.timestamp), text: log.body.note ?? '' }))
  await loadNames(root, { notes, activity, user_uid: creator_uid })
  // Records without access are empty.
  if (patient._loadState === 'NOT_FOUND') throw new Error('You no longer have access to this patient card')

  // Reads the card only now, so that it is as new as its notes.
  const { provider } = patient
  const creator = patient.subs.find(({ user_uid }) => user_uid === creator_uid)
  const place = provider
    ? /\(([^()]*)\)[^()]*$/.exec(provider.fullLocationLabel ?? '')?.[1]
    : creator?.location_label
  return {
    facts: given(factRows('paper', patient)),
    identifiers: (patient.identifiers ?? []).map(({ label, value }: Identifier) => [
      label ?? '',
      plainValue(value),
    ]),
    cases: cases.map(({ team_uid, case_id, subject }) => ({
      subject,
      display: fullCaseNumber(root.knownTeam(team_uid ?? undefined).case_prefix, case_id!),
    })),
    clinicalInfo: patient.clinical_info || 'No clinical information provided.',
    creatorUid: creator_uid,
    carer: given([
      ['Practice Location', place],
      ['Provider Number', provider?.provider_no],
    ]),
    notes,
    media,
    activity,
  }
}
