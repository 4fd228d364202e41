/*
 * Holds the patients that the sandbox starts with: their cards, the people who follow each of
 * them, and the notes and files collected so far. It is plain data in the shape of SeedPatient,
 * with people given by first name and times by clock time, in notes and in since together with the
 * number of days before today. The stories refer to each other and to the seeded people, so a name
 * or time changed in one place may have to change elsewhere. Cards that spread the shared fields
 * belong to the hospital, while the others carry no organisation.
 */
import type { SeedPatient } from './patient-seed'
import { uidOf } from './uid'

/**
 * Builds a location in which only the label varies, so all places made with it have the same
 * suburb, postcode, state and country. Each call gives a new object. It is used directly for
 * places that occur once in the list, such as "Wound Clinic, room 6", and through the constants
 * below for wards with several patients.
 */
export const ward = (label: string) => ({
  label,
  suburb: 'Harbourside',
  postcode: '2009',
  state: 'NSW',
  country_code: 'AU',
})
/**
 * Five cards point to this one object, so a change made to it in place would show on each of them.
 * To move a single patient, give the card another location instead of editing this one. The first
 * patient, who lies here, is deliberately without the shared fields as far as the tests go: they
 * add the hospital to that card later and expect it to be listed for a carer but not for an admin
 * who has no part in the care.
 */
const ward7B = ward('Ward 7B Respiratory')
/**
 * Used by three cards, again as one common object. Each patient in the list has exactly one person
 * with the level PRIMARY, and the patient list of an organisation takes its primary carer from
 * there, so keep one when you move or add a patient. In the media lists, the value of like is the
 * name of another file of the same patient, so rename both together.
 */
const ward5C = ward('Ward 5C Renal')

/** The members of the hospital may open the card. */
const shared = { org_uid: uidOf('org:harbourside'), org_available: true }

/** The patients of the hospital, as they stand in the morning. */
export const patients: SeedPatient[] = [
  {
    card: {
      first_name: 'Harold',
      last_name: 'Finchley',
      dob: '1951-08-09',
      gender: 'Male',
      clinical_info: 'COPD, home oxygen 2 L. Penicillin: anaphylaxis.',
      medicalLocation: ward7B,
      priority: 'URGENT',
      mobile_phone: '0491 570 156',
      address_street: '14 Lantern Court',
      suburbPostcode: { suburb: 'Birchgrove', postcode: '2041', state: 'NSW', country_code: 'AU' },
      identifiers: [
        { label: 'MRN', value: '7741902' },
        { label: 'Bed', value: '7B 12' },
      ],
      clinical_properties: { Resuscitation: 'Full ward care, NIV, not for intubation', Weight: '71 kg' },
      medical_properties: {
        Medications: [
          { name: 'Tiotropium', dose: '18 mcg', frequency: 'once daily' },
          { name: 'Prednisolone', dose: '50 mg', frequency: 'once daily, day 2 of 5' },
          { name: 'Salbutamol', dose: '5 mg neb', frequency: 'as needed' },
        ],
        Allergies: [{ substance: 'Penicillin', reaction: 'Anaphylaxis' }],
      },
      readonlyIdentifiers: [
        { label: 'Blood gas 07:55', value: { pH: 7.29, 'pCO₂': 71, 'pO₂': 58, HCO3: 33 } },
      ],
    },
    subs: {
      amelia: { level: 'PRIMARY', tags: ['Awaiting bed'] },
      tom: { level: 'VIEW_EXTRA' },
      priya: { level: 'VIEW_EXTRA' },
      mei: { level: 'VIEW_EXTRA', notesRead: '8:10' },
      samir: { level: 'VIEW_ONLY', notesRead: '8:12' },
      grace: { level: 'VIEW_EXTRA', notesRead: '7:50' },
    },
    notes: [
      ['priya', 2, '15:50', 'Sputum sent before the first dose. ECG: sinus tachycardia, no ischaemia.'],
      ['tom', 2, '16:35', 'Up from ED. Skin intact, moderate falls risk. His wife Helen has the house keys.'],
      [
        'amelia',
        2,
        '17:10',
        'Exacerbation of COPD, no change on the film. Doxycycline and prednisolone 50 mg for 5 days.',
      ],
      ['mei', 1, '10:15', 'Walked 40 m on 2 L, desaturated to 86 %. Needs a frame.'],
      [
        'grace',
        1,
        '14:40',
        'Inhalers checked with his pharmacy: tiotropium and salbutamol only. No beta-lactams, anaphylaxis in 1998.',
      ],
      ['tom', 0, '7:48', 'Rough night, now on 4 L to hold SpO₂ at 90 %.'],
      ['priya', 0, '7:58', 'pH 7.29, pCO₂ 71 on the 7:55 gas. Tiring. ICU asked for NIV.'],
      ['amelia', 0, '8:02', 'Aim for 88 to 92 %, repeat gas at 8:30.'],
      ['mei', 0, '8:26', 'Chest physio done, sats 91 %. Productive, green sputum.'],
    ],
    media: [
      { name: 'Spirometry 2019.pdf', by: 'mei', time: '6:59', like: 'Gas 0755.pdf' },
      { name: 'Home oxygen contract.pdf', by: 'tom', time: '7:00', like: 'Gas 0755.pdf' },
      { name: 'Old chest film.jpg', by: 'priya', time: '7:01', like: 'Chest film.jpg' },
      { name: 'Spirometry.pdf', by: 'mei', time: '7:30', like: 'Gas 0755.pdf' },
      { name: 'ECG 0750.jpg', by: 'priya', time: '7:52' },
      { name: 'Gas 0755.pdf', by: 'samir', time: '8:11' },
      { name: 'Chest film.jpg', by: 'samir', time: '8:11' },
    ],
    changed: { by: 'amelia', time: '8:27', previous: { identifiers: [{ label: 'MRN', value: '7741902' }] } },
    hasProvider: true,
    since: [2, '15:20'],
  },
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
      first_name: 'Sunniva',
      last_name: 'Lund',
      dob: '1989-06-18',
      gender: 'Female',
      clinical_info: 'Asthma, second admission this year. Off magnesium since 4 am.',
      medicalLocation: ward7B,
      priority: 'NORMAL',
    },
    subs: {
      joseph: { level: 'PRIMARY' },
      amelia: {
        level: 'PENDING_HANDOVER',
        priority: 'NORMAL',
        notes: 'Settled after 2. Peak flow is due at 9.',
        unread: true,
      },
    },
    notes: [['joseph', 0, '5:30', 'Peak flow 280, best is 430. Speaking in sentences.']],
    since: [0, '6:50'],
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
      first_name: 'Percival',
      ...shared,
      last_name: 'Okonjo',
      dob: '1972-09-12',
      gender: 'Male',
      clinical_info: 'Right lower lobe pneumonia, day 4. eGFR 71, contrast is fine.',
      medicalLocation: ward7B,
      priority: 'NORMAL',
    },
    subs: {
      amelia: { level: 'PRIMARY', tags: ['Review Later'] },
      samir: { level: 'VIEW_ONLY' },
      grace: { level: 'VIEW_EXTRA' },
      mei: { level: 'VIEW_EXTRA_PENDING' },
    },
    teams: ['respiratory'],
    hasProvider: true,
    notes: [['grace', 2, '14:20', 'Meropenem stock is back, dose adjusted to eGFR.']],
    since: [4, '9:15'],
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
      first_name: 'Tobias',
      ...shared,
      last_name: 'Wren',
      dob: '2001-12-05',
      gender: 'Male',
      clinical_info: 'Spontaneous pneumothorax, drain out yesterday. Ready to go home.',
      medicalLocation: ward7B,
      priority: 'NORMAL',
    },
    subs: {
      tom: { level: 'PRIMARY' },
      amelia: { level: 'VIEW_EXTRA' },
      mei: { level: 'VIEW_EXTRA_PENDING' },
    },
    notes: [['tom', 0, '7:49', 'Bed 9 is ready to go home, waiting on transport.']],
    since: [3, '13:25'],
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
  {
    card: {
      first_name: 'Anselm',
      ...shared,
      last_name: 'Quill',
      dob: '1992-05-25',
      gender: 'Male',
      clinical_info: 'Cystic fibrosis, annual review. Sputum: Pseudomonas.',
      medicalLocation: ward7B,
      priority: 'NORMAL',
    },
    subs: { priya: { level: 'PRIMARY' }, mei: { level: 'VIEW_EXTRA' }, tom: { level: 'VIEW_EXTRA' } },
    teams: ['respiratory'],
    since: [5, '10:45'],
  },
]
