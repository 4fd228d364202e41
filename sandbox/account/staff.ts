import type { KnownUser } from '../../src/core/records/people'
import { neighbours } from './neighbours'
import type { PlaceName } from '../places'

export interface StaffEntry extends Partial<KnownUser> {
  first: string
  last: string
  title?: string
  profession?: string
  specialty?: string
  position?: string
  org?: PlaceName
  about?: string
  /** The provider number at the hospital. */
  provider_no?: string
  /** Whether notifications are paused. */
  snoozed?: boolean
}

const online = { online: true, online_status: { type: 'AVAILABLE' } } as const
const away = { online: true, online_status: { type: 'AWAY', text: 'In clinic' } } as const
const busy = { online: true, online_status: { type: 'BUSY', text: 'On the ward round' } } as const

const doctor = (first: string, last: string, specialty: string, position: string): StaffEntry => ({
  first,
  last,
  title: 'Dr.',
  profession: 'Medical Doctor',
  specialty,
  position,
  org: 'harbourside',
})

const nurse = (first: string, last: string, position: string): StaffEntry => ({
  first,
  last,
  profession: 'Registered Nurse',
  position,
  org: 'harbourside',
})

const allied = (first: string, last: string, profession: string, position: string): StaffEntry => ({
  first,
  last,
  profession,
  position,
  org: 'harbourside',
})

/** The ten people of the ward. */
const ward: StaffEntry[] = [
  {
    ...doctor('Amelia', 'Forde', 'Respiratory Medicine', 'Respiratory Registrar'),
    ...online,
    provider_no: '2847193K',
    about: 'Respiratory registrar on 7B. Page me for NIV and chest drains.',
  },
  { ...nurse('Tom', 'Aldridge', 'Nurse Unit Manager, Ward 7B'), ...online },
  { ...doctor('Priya', 'Nair', 'General Medicine', 'Resident Medical Officer'), ...online },
  { ...allied('Mei', 'Tanaka', 'Physiotherapist', 'Senior Respiratory Physiotherapist'), ...online },
  {
    ...doctor('Samir', 'Haddad', 'Radiology', 'Radiologist'),
    ...online,
    about: 'Chest and cross-sectional imaging. Ring before you cancel a CT for the eGFR.',
  },
  allied('Grace', 'Okafor', 'Pharmacist', 'Senior Clinical Pharmacist'),
  { ...doctor('Leila', 'Rahimi', 'Nephrology', 'Renal Registrar'), ...online },
  {
    ...doctor('Owen', 'Pritchard', 'Vascular Surgery', 'Consultant, Wound Clinic'),
    ...away,
  },
  { ...nurse('Hana', 'Kovac', 'Dialysis Nurse'), ...busy },
  doctor('Joseph', 'Mbeki', 'General Medicine', 'Night Registrar'),
].map((person) => ({ ...person, title: undefined, image_hash: `${person.first.toLowerCase()}-1` }))

const colleagues: StaffEntry[] = [
  doctor('Ingrid', 'Solberg', 'Intensive Care', 'Intensive Care Consultant'),
  doctor('Mateo', 'Álvarez', 'Intensive Care', 'Intensive Care Registrar'),
  doctor('Fiona', 'MacLeod', 'Palliative Care', 'Palliative Care Consultant'),
  doctor('Rajesh', 'Iyer', 'Cardiology', 'Cardiologist'),
  doctor('Siobhan', "O'Brien", 'Emergency Medicine', 'Emergency Registrar'),
  doctor('Wei', 'Zhang', 'Infectious Diseases', 'Infectious Diseases Physician'),
  doctor('Noa', 'Ben-David', 'Endocrinology', 'Endocrinologist'),
  doctor('Kwame', 'Asante', 'Anaesthesia', 'Anaesthetist'),
  doctor('Elena', 'Petrova', 'Haematology', 'Haematologist'),
  doctor('Lachlan', 'Reid', 'Orthopaedic Surgery', 'Orthopaedic Registrar'),
  doctor('Thandiwe', 'Dlamini', 'Paediatrics', 'Paediatrician'),
  doctor('Yusuf', 'Demir', 'Gastroenterology', 'Gastroenterology Fellow'),
  doctor('Charlotte', 'Whitmore', 'Geriatric Medicine', 'Geriatrician'),
  doctor('Anh', 'Nguyen', 'General Medicine', 'Intern'),
  doctor('Callum', 'Frost', 'General Medicine', 'Intern'),
  nurse('Bridget', 'Calloway', 'Clinical Nurse Specialist, Respiratory'),
  nurse('Dmitri', 'Volkov', 'ICU Outreach Nurse'),
  nurse('Aroha', 'Tamihana', 'ICU Outreach Nurse'),
  nurse('Luca', 'Ferrari', 'Registered Nurse, Ward 7B'),
  nurse('Zainab', 'Yusuf', 'Registered Nurse, Ward 7B'),
  nurse('Patrick', 'Doyle', 'Registered Nurse, Ward 5C'),
  nurse('Mariana', 'Souza', 'Dialysis Nurse'),
  nurse('Esther', 'Goldberg', 'After Hours Nurse Manager'),
  nurse('Kiri', 'Walker', 'Wound Care Nurse'),
  nurse('Benjamin', 'Hartley', 'Registered Nurse, Emergency'),
  allied('Sofia', 'Lindqvist', 'Pharmacist', 'Ward Pharmacist'),
  allied('Arjun', 'Mehta', 'Pharmacist', 'Dispensary Pharmacist'),
  allied('Chloe', 'Bennett', 'Physiotherapist', 'Physiotherapist'),
  allied('Ravi', 'Pillai', 'Occupational Therapist', 'Occupational Therapist'),
  allied('Isabel', 'Moreno', 'Speech Pathologist', 'Speech Pathologist'),
  allied('Hugo', 'Lambert', 'Dietitian', 'Renal Dietitian'),
  allied('Naomi', 'Clarke', 'Social Worker', 'Social Worker'),
  allied('Gareth', 'Bowen', 'Administrative Staff', 'Ward Clerk, 7B'),
  { ...allied('Yuki', 'Sato', 'Radiographer', 'CT Radiographer'), org: 'northside-imaging' },
  { ...allied('Marcus', 'Thorne', 'Radiographer', 'MR Radiographer'), org: 'northside-imaging' },
  { ...allied('Olivia', 'Grant', 'Administrative Staff', 'Bookings'), org: 'northside-imaging' },
]

const special: StaffEntry[] = [
  { ...doctor('Victor', 'Lang', 'Respiratory Medicine', 'Respiratory Consultant'), deactivated: true },
  {
    ...nurse('Rosa', 'Adeyemi', 'Registered Nurse, Ward 5C'),
    ...online,
    snoozed: true,
  },
  { first: 'Ada', last: 'Whitfield', profession: 'Medical Doctor', specialty: 'General Practice' },
  // Has no place of work yet.
  { first: 'Jonas', last: 'Keller', profession: 'Physiotherapist' },
]

/** Everybody in the seed data. First names are unique. */
export const staff: StaffEntry[] = [
  ...ward,
  ...colleagues.map((person, index) => (index % 3 ? person : { ...person, ...online })),
  ...special,
  ...neighbours,
]
