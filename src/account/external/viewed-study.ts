import { birthDate } from '@/core/birth-date'
import { imageViewer } from '@/core/deployment'
import type { NewPatientCard } from '@/core/protocol/patients'
import type { Identifier } from '@/core/records/identifiers'

/** The patient and the study on the screen of a medical image viewer, as its link passes them. */
export type ViewerQuery = Partial<
  Record<'pn' | 'Sex' | 'dob' | 'accno' | 'urn' | 'studyuid' | 'site' | 'studydesc', string>
>

const genders: Record<string, string> = { m: 'Male', f: 'Female' }

function studyLink({ studyuid, site }: ViewerQuery): string | undefined {
  if (!studyuid || !site) return undefined
  return `${imageViewer}/invoke.aspx?study=${encodeURIComponent(studyuid)}&site=${encodeURIComponent(site)}`
}

/** Gives the new patient's card, or undefined if the link has no name. */
export function patientFromViewer(query: ViewerQuery): NewPatientCard | undefined {
  const { pn, Sex, dob, accno, urn, studydesc } = query
  if (!pn) return undefined
  const [first_name, last_name] = pn.split('^')
  const link = studyLink(query)
  const identifiers: Identifier[] = []
  if (accno) identifiers.push({ label: 'accno', value: accno })
  if (urn) identifiers.push({ label: 'urn', value: urn })
  if (link) identifiers.push({ label: 'NilRead', type: 'button', value: link })
  return {
    first_name,
    last_name,
    gender: genders[Sex?.toLowerCase() ?? ''] ?? null,
    dob: birthDate(dob ?? ''),
    identifiers,
    clinical_info: studydesc,
    appendNote: ' via NilRead Integration.',
  }
}
