/*
 * Lists seed entries for the people and organisations around the hospital. The two lists are tied
 * together by the place name in `org` and by the administrator's first name in lower case.
 * `personUid` derives a uid from the first name alone, so a first name must be unique among all
 * seeded people. Renaming somebody has effects elsewhere, because accounts take their e-mail
 * address and special settings from the first name. The place matters too: `seedPeople` copies it
 * into the person's location, whose country code decides the region.
 */
import type { SeedOrg } from '../orgs/org-seed'
import type { PlaceName } from '../places'
import { places } from '../places'
import type { StaffEntry } from './staff'

/**
 * Covers people with an organisation, a profession and a position. Other flags are spread over the
 * result, as with `deactivated` for Daniel, and `seedPeople` lets them replace its defaults.
 * Guests have no organisation, so they are written as plain objects.
 */
const person = (
  org: PlaceName,
  first: string,
  last: string,
  profession: string,
  position: string,
  specialty?: string,
): StaffEntry => ({ org, first, last, profession, position, specialty })

/** People who work outside the hospital, and guests. */
export const neighbours: StaffEntry[] = [
  person('bayview', 'Anton', 'Vesely', 'Respiratory Scientist', 'Home Ventilation Lead'),
  person('bayview', 'Noor', 'Rahman', 'Registered Nurse', 'Oxygen Nurse'),
  person('bayside', 'Mirela', 'Dragan', 'Registered Nurse', 'Nurse in Charge'),
  person('bayside', 'Femi', 'Adebayo', 'Registered Nurse', 'Dialysis Nurse'),
  person('burnside', 'Clive', 'Burrows', 'Medical Doctor', 'General Practitioner', 'General Practice'),
  person('hillside', 'Imogen', 'Clarke', 'Physiotherapist', 'Head of Therapy'),
  person('lakeside', 'Sven', 'Halvorsen', 'Occupational Therapist', 'Hand Therapist'),
  person('southside', 'Winifred', 'Tran', 'Registered Nurse', 'Community Nurse'),
  { ...person('woodside', 'Daniel', 'Reeve', 'Registered Nurse', 'Hospice Nurse'), deactivated: true },
  person('eastgate', 'Philippa', 'Norton', 'Medical Doctor', 'General Practitioner', 'General Practice'),
  person('coastal-pathology', 'Casper', 'Lind', 'Medical Doctor', 'Pathologist', 'Pathology'),
  person('lakeview', 'Dana', 'Kowalski', 'Registered Nurse', 'Pulmonary Nurse'),
  person('lakeview', 'Trevor', 'Boone', 'Medical Doctor', 'Pulmonologist', 'Respiratory Medicine'),
  person('zozi', 'Petra', 'Lindholm', 'Administrative Staff', 'Customer Care'),
  person('zozi', 'Dev', 'Anand', 'Administrative Staff', 'Developer'),
  person('zozi', 'Sally', 'Munro', 'Administrative Staff', 'Sales'),
  person('zozi', 'Zozi', 'Help', 'Administrative Staff', 'Help'),
  { first: 'Helen', last: 'Finchley', is_guest: true, is_patient: true },
  { first: 'Bram', last: 'Osei', is_guest: true, is_patient: true },
  { first: 'Desmond', last: 'Carrick', title: 'Dr.', is_guest: true },
  { first: 'Ruth', last: 'Ellery', is_guest: true },
  { first: 'Neil', last: 'Castellan', is_guest: true },
]

/**
 * Builds an organisation with one administrator. Its label and location both come from
 * `places[name]`, and the location is that same object, not a copy. `more` is spread last, so it
 * can add fields or replace the ones before it: 'eastgate' with 'philippa' gets `invite_only:
 * true` in its record and `{ philippa: 'ADMIN' }` as its levels.
 */
const org = (
  name: PlaceName,
  description: string,
  admin: string,
  more: Partial<SeedOrg['record']> = {},
): SeedOrg => ({
  name,
  record: { org_name: places[name].label, description, locations: [places[name]], ...more },
  levels: { [admin]: 'ADMIN' },
})

/** The organisations around the hospital. */
export const otherOrgs: SeedOrg[] = [
  org('bayview', 'Oxygen, ventilation and chronic care at home.', 'anton', {
    org_features: ['GUEST_TEAMS', 'WEB_CALL'],
  }),
  org('bayside', 'Satellite unit and home training.', 'mirela', {
    org_features: ['GUEST_TEAMS', 'WEB_CALL'],
  }),
  org('burnside', 'Nine general practitioners, open on Saturdays.', 'clive', {
    org_features: ['GUEST_TEAMS', 'OUTBOUND_CASES', 'OUTBOUND_CASE_PREVIEW'],
  }),
  org('hillside', 'Inpatient rehabilitation after stroke and major surgery.', 'imogen', { approved: false }),
  org('lakeside', 'Hand surgery, splints and therapy.', 'sven', { org_features: ['WEB_CALL'] }),
  org('southside', 'Wound care and infusions at home.', 'winifred', {
    approve_domains: '@southside.example',
  }),
  org('woodside', 'Twelve beds and a team that visits.', 'daniel', {
    deleted: true,
    org_features: ['GUEST_TEAMS'],
  }),
  org('eastgate', 'General practice.', 'philippa', { invite_only: true }),
  org('coastal-pathology', 'Collection centres and laboratory.', 'casper'),
  org('lakeview', 'Community hospital in Illinois.', 'dana', {
    org_features: ['GUEST_TEAMS', 'PATIENT_CASES'],
  }),
  org('zozi', 'The people behind Zozi.', 'petra', { public: false, invite_only: true }),
]
