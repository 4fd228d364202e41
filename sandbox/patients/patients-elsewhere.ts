/*
 * Seed records for patients outside the main ward list, which seedPatients in patient-seed.ts
 * turns into patients of a world. addPatient derives the uid from the lower-case first and last
 * name, so renaming a patient changes the uid that tests look up, such as patient:delphine-arcaro.
 * The order of the keys in `subs` matters, because the first person becomes the creator and, with
 * hasProvider, the one whose first place of work gives the provider. Days count back from today,
 * so [1, '21:10'] is yesterday evening. A subscription without `unread` is stored as read up to
 * now.
 */
import { shared, ward } from './patient-wards'
import type { SeedPatient } from './patient-seed'

/**
 * One object is shared by the cards that use it, and addPatient copies a card only one level deep,
 * so the stored patients of every seeded world refer to this same object. Replacing the whole
 * medicalLocation of a card, as update-patient does, affects that card alone; writing to a field
 * inside it would change the location of the others as well. Cards in this ward from the work list
 * are not affected, since patient-seed.ts calls ward for each of those.
 */
const ward5C = ward('Ward 5C Renal')

/** Patients in other wards and at home. */
export const patientsElsewhere: SeedPatient[] = [
  {
    card: {
      first_name: 'Ines',
      ...shared,
      last_name: 'Valdoro',
      dob: '1968-02-27',
      gender: 'Female',
      clinical_info:
        'CKD 4, heart failure. Potassium 6.1 on the 6:40 bloods, ramipril and spironolactone held.',
      medicalLocation: ward5C,
      priority: 'HIGH',
      identifiers: [{ label: 'MRN', value: '6620417' }],
      medical_properties: {
        Medications: [
          { name: 'Ramipril', dose: '5 mg', frequency: 'held' },
          { name: 'Spironolactone', dose: '25 mg', frequency: 'held' },
        ],
      },
    },
    subs: { leila: { level: 'PRIMARY' }, amelia: { level: 'VIEW_EXTRA' }, hana: { level: 'VIEW_EXTRA' } },
    notes: [
      ['leila', 0, '7:05', 'ECG is normal. Insulin and dextrose running.'],
      ['amelia', 0, '7:15', 'Next bloods at 8:10. Dialysis today if it stays above 5.5.'],
    ],
    since: [1, '21:10'],
  },
  {
    card: {
      first_name: 'Walter',
      last_name: 'Brannock',
      dob: '1944-11-03',
      gender: 'Male',
      clinical_info: 'Venous ulcer left shin, new spreading redness. Type 2 diabetes.',
      medicalLocation: ward('Wound Clinic, room 6'),
      priority: 'HIGH',
    },
    subs: {
      owen: { level: 'PRIMARY' },
      amelia: {
        level: 'PENDING_REFERRAL',
        priority: 'HIGH',
        notes: 'Could you see him before the weekend? Two courses of antibiotics have not held it.',
        unread: true,
      },
    },
    notes: [['owen', 1, '15:40', 'Swab sent. Redness marked, 6 cm above the ankle.']],
    since: [1, '16:05'],
  },
  {
    card: {
      first_name: 'Delphine',
      last_name: 'Arcaro',
      dob: '1957-01-30',
      gender: 'Female',
      clinical_info: 'Haemodialysis Tuesday, Thursday, Saturday. Fistula left arm.',
      medicalLocation: ward5C,
      priority: 'NORMAL',
    },
    subs: {
      amelia: { level: 'PRIMARY' },
      hana: {
        level: 'PENDING_REFERRAL',
        priority: 'NORMAL',
        notes: 'For the Tuesday list, please.',
        unread: true,
      },
      joseph: {
        level: 'PENDING_REFERRAL',
        priority: 'NORMAL',
        notes: 'For the Tuesday list, please.',
        unread: true,
      },
    },
    since: [1, '11:30'],
  },
  {
    card: {
      first_name: 'Marguerite',
      ...shared,
      last_name: 'Sallow',
      dob: '1936-04-21',
      gender: 'Female',
      clinical_info: 'Metastatic lung cancer, comfort care. Syringe driver renewed until Thursday.',
      medicalLocation: ward('Palliative Link'),
      priority: 'NORMAL',
    },
    subs: {
      amelia: { level: 'PRIMARY' },
      grace: { level: 'VIEW_EXTRA' },
      owen: { level: 'VIEW_EXTRA' },
      leila: { level: 'VIEW_ONLY' },
      victor: { level: 'VIEW_EXTRA' },
    },
    notes: [['owen', 1, '17:05', 'Family updated, they will ring tonight.']],
    since: [6, '10:00'],
  },
  {
    card: {
      first_name: 'Rosalind',
      last_name: 'Achterberg',
      dob: '1963-07-14',
      gender: 'Female',
      clinical_info: 'Interstitial lung disease. MRI booked, pacemaker is compatible.',
      medicalLocation: ward('Imaging, Northside'),
      priority: 'NORMAL',
    },
    subs: { samir: { level: 'PRIMARY' }, amelia: { level: 'VIEW_ONLY' }, hana: { level: 'VIEW_ONLY' } },
    since: [3, '8:40'],
  },
  {
    card: {
      first_name: 'Ephraim',
      ...shared,
      last_name: 'Costa-Lindqvist',
      dob: '1948-10-02',
      gender: 'Male',
      clinical_info: 'Atrial fibrillation. Apixaban is charted from tonight.',
      medicalLocation: ward5C,
      priority: 'NORMAL',
      locked: true,
    },
    subs: { amelia: { level: 'PRIMARY', tags: ['My Interesting Cases'] }, grace: { level: 'VIEW_EXTRA' } },
    hasProvider: true,
    since: [4, '12:00'],
  },
  {
    card: {
      first_name: 'Beatrix',
      last_name: 'Holloway',
      dob: '1979-03-08',
      gender: 'Female',
      clinical_info: 'Discharged after pulmonary embolism. Discharge letter is signed.',
      priority: 'NORMAL',
    },
    subs: { amelia: { level: 'PRIMARY', archived: true }, hana: { level: 'VIEW_EXTRA' } },
    since: [12, '15:10'],
  },
]
