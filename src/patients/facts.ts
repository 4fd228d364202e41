import { dayOf, formatCompactDate } from '@/core/dates'
import type { PatientObj } from '@/core/records/patients'
import type { PlaceLabel } from '@/core/records/people'
import { useI18n } from '@/core/region'
import { providerText } from './provider'

type Patient = Partial<PatientObj>

/** The label of a fact, and how its value is formatted if it is not a plain text. */
interface Wording {
  label: string
  write?(patient: Patient): string
}

/** Where facts are shown: on the card, in its activity log or in a printed summary. */
type Place = 'card' | 'log' | 'paper'

type Fact = Wording & { [P in Place]?: Partial<Wording> }

const { i18n } = useI18n()

const joined = (separator: string, ...texts: (string | null | undefined)[]) =>
  texts.filter(Boolean).join(separator)

const town = (place?: PlaceLabel | null) => [
  place?.suburb,
  place?.postcode,
  place?.state,
  place?.country_code,
]

const address: Wording = {
  label: 'Address',
  write: ({ address_street, suburbPostcode }) =>
    joined('\n', address_street, joined(' ', ...town(suburbPostcode))),
}

/** The facts about a patient, with different wording for some places. */
const facts = {
  fullName: { label: 'Patient Name', card: { label: 'Name' } },
  first_name: { label: 'First Name' },
  last_name: { label: 'Last Name' },
  dob: {
    label: 'Date of Birth',
    write: ({ dob }) => formatCompactDate(dob && dayOf(dob)),
    card: { label: 'DOB' },
  },
  gender: { label: 'Gender', log: { write: ({ gender }) => gender || 'Unspecified' } },
  patient_id: { label: 'Patient ID' },
  identifiers: { label: 'Patient Identifiers' },
  contact_phone: { label: 'Contact Phone' },
  mobile_phone: {
    get label() {
      return `${i18n.value.Mobile} Phone`
    },
  },
  work_phone: { label: 'Work Phone' },
  address_street: { label: 'Address Street', card: address, paper: address },
  suburbPostcode: {
    label: 'Suburb / City',
    write: ({ suburbPostcode: place }) => joined(', ', place?.suburb, place?.postcode),
  },
  medicalLocation: {
    label: 'Medical Location',
    write: ({ medicalLocation: place }) => joined(', ', place?.label, place?.suburb, place?.state),
    card: {
      label: 'Location',
      write: ({ medicalLocation: place }) => joined(', ', place?.label, ...town(place)),
    },
  },
  clinical_info: { label: 'Clinical information' },
  provider: { label: 'Provider Number', write: ({ provider }) => (provider ? providerText(provider) : '') },
} satisfies { [Field in keyof PatientObj]?: Fact }

type Field = keyof typeof facts

/** The facts of each place, in their order. */
const shown: Record<Place, Field[]> = {
  card: [
    'fullName',
    'medicalLocation',
    'gender',
    'dob',
    'patient_id',
    'contact_phone',
    'mobile_phone',
    'work_phone',
    'address_street',
  ],
  log: [
    'first_name',
    'last_name',
    'dob',
    'gender',
    'patient_id',
    'identifiers',
    'contact_phone',
    'mobile_phone',
    'work_phone',
    'address_street',
    'suburbPostcode',
    'medicalLocation',
    'clinical_info',
    'provider',
  ],
  paper: ['fullName', 'gender', 'dob', 'contact_phone', 'mobile_phone', 'work_phone', 'address_street'],
}

/** Gives the facts of a place with its wording. */
export const factsOf = (place: Place) =>
  shown[place].map((field) => {
    const { [place]: own, ...common }: Fact = facts[field]
    return { field, write: (patient: Patient) => String(patient[field] ?? ''), ...common, ...own }
  })

export const factRows = (place: Place, patient: Patient): [label: string, value: string][] =>
  factsOf(place).map(({ label, write }) => [label, write(patient)])
