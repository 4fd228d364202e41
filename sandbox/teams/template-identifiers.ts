/*
 * Defines the identifiers for the cases of two seeded teams: guestTemplate goes to respiratory,
 * patientTemplate to ct-and-mr-booking. The constants dob and medicare are the same objects in
 * both lists, so a change to either reaches both teams. Uids must differ within a list, because
 * formErrors finds the invalid identifiers by uid.
 */
import type { Identifier } from '../../src/core/records/identifiers'

const dob: Identifier = {
  uid: 'a10c44d1',
  type: 'date:DOB',
  name: 'DOB',
  custom: true,
  label: 'DOB',
  desc: 'Date of Birth',
  required: true,
  autoask: true,
  adv: { range: [0, 120], rangeType: 'age', locked: ['rangeType'] },
}
const gender: Identifier = {
  uid: 'b27f90e3',
  type: 'select:Gender',
  name: 'Gender',
  custom: true,
  label: 'Gender',
  adv: { options: ['Male', 'Female', 'Other'], locked: ['options'] },
}
const phone: Identifier = {
  uid: 'c3d81a52',
  type: 'phone:Guest Phone',
  name: 'Guest Phone',
  custom: true,
  single: true,
  label: 'Phone',
  autoask: true,
}
/**
 * The pattern takes ten digits and nothing else: 1234567890 passes, while 1234 567 890 fails
 * because of its spaces.
 */
const medicare: Identifier = {
  uid: 'd4e2b7f0',
  type: 'text:Medicare Card (AU)',
  name: 'Medicare Card (AU)',
  custom: true,
  label: 'Medicare Card',
  desc: '10 Digits (no spaces)',
  autoask: true,
  adv: {
    minlength: 10,
    maxlength: 10,
    pattern: '^\\d{10,10}$',
    validationDesc: 'Requires 10 digits',
    locked: ['minlength', 'maxlength', 'pattern'],
  },
}
/**
 * The kind goes into both type and name, while the label is independent: 'Other' with 'Next of
 * kin' gives the type 'name:Name - Other'. Fields in more come last and override the rest.
 */
const name = (uid: string, kind: string, label: string, more: Partial<Identifier> = {}): Identifier => ({
  uid,
  type: `name:Name - ${kind}`,
  name: `Name - ${kind}`,
  custom: true,
  label,
  ...more,
})

/** Identifiers of every kind, for the template of a team's guest cases. */
export const guestTemplate: Identifier[] = [
  name('e5a96c14', 'Registered User', 'Registered User', { single: true }),
  name('f60b3d88', 'Other', 'Next of kin'),
  dob,
  gender,
  phone,
  medicare,
  { uid: '17c2e5ab', label: 'Provider Number', desc: 'Of the practice that refers', autoask: true },
  { uid: '28d3f6bc', type: 'date', label: 'Last film' },
  { uid: '39e407cd', type: 'phone', label: 'Mobile' },
  {
    uid: '4af518de',
    type: 'select',
    label: 'Oxygen at home',
    adv: { options: ['No', '1 L', '2 L', 'More'] },
  },
]

export const patientTemplate: Identifier[] = [
  name('5b0629ef', 'Patient', 'Patient Name', { single: true, prefill: true, autoask: true, required: true }),
  dob,
  medicare,
]
