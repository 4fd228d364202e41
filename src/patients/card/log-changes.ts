import { formatCompactDate } from '@/core/dates'
import type { Identifier } from '@/core/records/identifiers'
import type { PatientLog, PatientProvider } from '@/core/records/patients'
import type { PlaceLabel } from '@/core/records/people'
import { providerText } from '../provider'
import { plainValue } from './identifier-value'

/** A piece of a list: as it was, new, or gone. */
export interface ChangedItem {
  text: string
  change?: 'inserted' | 'deleted'
}

export interface FieldChange {
  label: string
  now: string
  before: string
  items?: ChangedItem[]
}

const joined = (...texts: (string | null | undefined)[]) => texts.filter(Boolean).join(', ')
const isEmpty = (value: unknown) => value === null || value === undefined || value === ''

/** How both sides of a change are written, where a value is more than a text. */
const writers: Record<string, (value: never) => string> = {
  medicalLocation: (place: PlaceLabel | null) => joined(place?.label, place?.suburb, place?.state),
  suburbPostcode: (place: PlaceLabel | null) => joined(place?.suburb, place?.postcode),
  provider: (provider: PatientProvider | null) => (provider ? providerText(provider) : ''),
  gender: (gender: string | null) => gender || 'Unspecified',
  dob: (day: string | null) => formatCompactDate(day),
}

const labelsOf = (mobile: string): Record<string, string> => ({
  first_name: 'First Name',
  last_name: 'Last Name',
  dob: 'Date of Birth',
  gender: 'Gender',
  patient_id: 'Patient ID',
  identifiers: 'Patient Identifiers',
  contact_phone: 'Contact Phone',
  mobile_phone: `${mobile} Phone`,
  work_phone: 'Work Phone',
  address_street: 'Address Street',
  suburbPostcode: 'Suburb / City',
  medicalLocation: 'Medical Location',
  clinical_info: 'Clinical information',
  provider: 'Provider Number',
})

const identifierText = ({ label, value }: Identifier) => {
  const shown = plainValue(value)
  return shown ? `${label} : ${shown}` : `${label ?? ''}`
}

/** Both lists side by side: what is new, then what it replaces. */
function changedItems(now: Identifier[], before: Identifier[]): ChangedItem[] {
  const [after, earlier] = [now.map(identifierText), before.map(identifierText)]
  return Array.from({ length: Math.max(after.length, earlier.length) }, (_, index): ChangedItem[] => {
    const [added, gone] = [after[index], earlier[index]]
    return [
      ...(added !== undefined && !earlier.includes(added)
        ? [{ text: added, change: 'inserted' } as const]
        : []),
      ...(gone !== undefined && !after.includes(gone) ? [{ text: gone, change: 'deleted' } as const] : []),
    ]
  }).flat()
}

/** What an entry of the activity log says about the fields of the card. */
export function fieldChanges(body: PatientLog['body'], mobile: string): FieldChange[] {
  const after = body.details ?? body.updated ?? {}
  return Object.entries(labelsOf(mobile)).flatMap(([field, label]): FieldChange[] => {
    const now = after[field]
    const before = body.previous?.[field] ?? null
    if (now === undefined || (isEmpty(now) && isEmpty(before))) return []
    if (field === 'identifiers') {
      const items = changedItems((now as Identifier[]) ?? [], (before as Identifier[]) ?? [])
      return items.length ? [{ label, now: '', before: '', items }] : []
    }
    const write = (writers[field] ?? ((value: unknown) => String(value ?? ''))) as (value: unknown) => string
    const texts = {
      label,
      now: write(now),
      before: isEmpty(before) && field !== 'gender' ? '' : write(before),
    }
    if (field === 'provider' && !texts.now && !texts.before) texts.now = 'removed'
    return [texts]
  })
}
