/*
 * Holds example cases as plain data, written with first names, short team names and relative times
 * instead of uids and dates. The seeding code next to it resolves these, stores a case for each
 * story and plays its claim, replies and mentions into the conversation. It uses the same record
 * type for cases that it computes itself. The stories are seeded in the order of the list, which
 * decides the numbers of those that give none.
 */
import type { CaseType } from '../../src/core/records/cases'
import type { Identifier } from '../../src/core/records/identifiers'
import type { Priority } from '../../src/core/records/priority'

/**
 * Counts days back from the current day of the world: [0, '7:58'] is this morning and [1, '16:05']
 * is yesterday afternoon. Written relatively, the stories keep their distance from the present.
 */
export type Moment = [daysAgo: number, time: string]

/**
 * Names are plain strings, so the compiler does not notice a misspelt person, team or patient.
 * Fields left out get their defaults in addStory: an open, unclaimed case of type STANDARD without
 * a patient.
 */
export interface SeedCase {
  /** The name in `team:icu-outreach`, or the first name of the person who got the case. */
  to: string
  /**
   * The number within the team of `to`; without it the case gets the next free one after the
   * team's highest. It must be unique there, because team and number form the key of the case.
   * Copies for `alsoTo` get numbers of their own.
   */
  id?: number
  /**
   * The first name of the creator, who may follow the conversation even without being in the team.
   * The opening log names this person, and `asked` is addressed to them.
   */
  by: string
  /**
   * When the case was created. A claim is dated one minute later, so a case from 6:20 is claimed
   * at 6:21.
   */
  at: Moment
  /**
   * Together with `to` and `at` this makes the uid of the conversation, so two stories that agree
   * in all three would share one. A test finds 'Bed 2: fluid before the transfer' by its exact
   * subject.
   */
  subject: string
  /**
   * The text on the card of the case. A guest's own text is the first of `replies` instead, because guests
   * see no card.
   */
  message?: string
  /**
   * Sent to the client also as a weight: 1 for NORMAL, 2 for HIGH, 3 for URGENT.
   */
  priority: Priority
  /** The name in `patient:harold-finchley`. */
  patient?: string
  /**
   * The first name of the claimer. The claim counts as made from the team in `to`, also on the
   * copies for `alsoTo`, and adds a log to the conversation.
   */
  claimed?: string
  /**
   * Its presence alone closes the case; the note may be missing. Unlike a claim, it adds no
   * message to the conversation. Date and note are kept in `past`, which caseFor leaves out of
   * what the client gets.
   */
  closed?: { at: Moment; note?: string }
  /**
   * Labels belong to one team's case. The story from Ruth with 'Home oxygen' has it in respiratory
   * only, and the copies for ICU Outreach and Samir start without labels.
   */
  labels?: string[]
  /**
   * Each one needs a label, because its uid is made from it and `asked` finds it by it. The type
   * is 'text' unless given. Only values that are strings go into `s_identifiers`, so of Edith
   * Marlowe's three the date of birth appears there, but not the name or the phone number.
   */
  identifiers?: Identifier[]
  /** Other recipients, written as in `to`. */
  alsoTo?: string[]
  /** The first name of the guest to whom the case was sent. */
  guest?: string
  /** Labels of the identifiers that the creator is asked for. */
  asked?: string[]
  /** The first name of a person who was mentioned in the conversation and has not looked yet. */
  mentioned?: string
  replies?: [author: string, at: Moment, text: string][]
  /** Whether Amelia has not read the end of the conversation. */
  unread?: boolean
  /**
   * STANDARD if left out. Copies for `alsoTo` are STANDARD whatever is given here, but they keep
   * this type as `original_case_type`. With a type that starts with GUEST, addCase also records
   * the key of the first case.
   */
  type?: CaseType
  /**
   * Stored as the category uid just as written, without going through uidOf as team and patient
   * names do.
   */
  category?: string
}

/** Cases with a conversation of their own. */
export const stories: SeedCase[] = [
  {
    to: 'icu-outreach',
    id: 118,
    by: 'Priya',
    at: [0, '7:58'],
    subject: 'Bed 12: hypercapnic failure, ICU review',
    message: 'pH 7.29, pCO₂ 71 on the 7:55 gas. Tiring. Please review for NIV now.',
    priority: 'URGENT',
    patient: 'harold-finchley',
    identifiers: [
      { label: 'MRN', value: '7741902' },
      { label: 'Bed', value: '7B 12' },
    ],
    replies: [['Dmitri', [0, '8:06'], 'On my way up with the NIV trolley.']],
    unread: true,
  },
  {
    to: 'icu-outreach',
    by: 'Benjamin',
    at: [0, '6:20'],
    subject: 'ED bay 3: septic, lactate 4.1',
    message: 'Two litres in, still 88 systolic. Does he come to you or to HDU?',
    priority: 'URGENT',
    claimed: 'Mateo',
    replies: [
      ['Mateo', [0, '6:31'], 'Seeing him now. Start noradrenaline peripherally, please.'],
      ['Benjamin', [0, '6:40'], 'Running. MAP 66.'],
    ],
  },
  {
    to: 'icu-outreach',
    by: 'Hana',
    at: [0, '5:10'],
    subject: 'Chair 2: rigors on dialysis',
    message: 'Temperature 39.2, cultures taken. Line looks clean. Review before she goes back to the ward?',
    priority: 'HIGH',
    claimed: 'Amelia',
    mentioned: 'Amelia',
    replies: [['Hana', [0, '8:12'], '@Amelia second temperature 38.4, vancomycin is in.']],
    unread: true,
  },
  {
    to: 'respiratory',
    id: 42,
    by: 'Tom',
    at: [6, '11:05'],
    subject: '7B bed 3: ready for the sleep unit',
    message: 'Study is booked, they have no bed before Friday. Can he stay with us?',
    priority: 'NORMAL',
    claimed: 'Amelia',
    labels: ['Awaiting bed'],
    replies: [['Amelia', [6, '11:30'], 'He can. I will ring the unit on Thursday.']],
  },
  {
    to: 'respiratory',
    alsoTo: ['icu-outreach', 'Samir'],
    by: 'Ruth',
    at: [0, '7:32'],
    subject: 'Home oxygen: resting sats 84 %',
    message: 'COPD on 2 L at home. Breathless since Sunday, no fever. Admit today or see her in clinic?',
    priority: 'HIGH',
    patient: 'edith-marlowe',
    claimed: 'Amelia',
    labels: ['Awaiting bed', 'Home oxygen'],
    type: 'GUEST_INBOUND',
    category: 'resp-oxygen',
    identifiers: [
      {
        label: 'Name - Patient',
        type: 'name:Name - Patient',
        name: 'Name - Patient',
        value: { first_name: 'Edith', last_name: 'Marlowe' },
      },
      { label: 'DOB', type: 'date:DOB', name: 'DOB', value: 'Feb 03 1948' },
      { label: 'Mobile', type: 'phone', value: { code: 'AU', number: '0491 570 157' } },
    ],
    replies: [
      ['Amelia', [0, '7:44'], 'Thanks Ruth. Is she drowsy, and what is her rate?'],
      ['Ruth', [0, '7:49'], 'Rate 24, alert, talking in sentences. Ankles are up since last week.'],
      ['Samir', [0, '8:05'], '7B bed 9 is free from 11:00. I can see her on arrival.'],
      ['Amelia', [0, '8:10'], '@Ruth please send her in. Keep her at 88 to 92 % on the way, no higher.'],
      ['Ruth', [0, '8:14'], 'Ambulance is booked for 10:15.'],
    ],
  },
  {
    to: 'respiratory',
    by: 'Desmond',
    at: [1, '15:20'],
    subject: 'Home oxygen',
    priority: 'HIGH',
    type: 'GUEST_INBOUND',
    category: 'resp-oxygen',
    identifiers: [{ label: 'Provider Number', value: '' }],
    asked: ['Provider Number'],
    replies: [['Desmond', [1, '15:20'], 'Resting sats 87 % in my rooms, gas attached. Does she qualify?']],
  },
  {
    to: 'Amelia',
    by: 'Leila',
    at: [0, '7:15'],
    subject: '5C bed 4: potassium 6.1',
    message: 'Dialysis today if the repeat stays up?',
    priority: 'HIGH',
    unread: true,
  },
  {
    to: 'Amelia',
    by: 'Owen',
    at: [1, '16:05'],
    subject: 'Clinic 6: wound photo',
    message: 'Dressing change or review in person?',
    priority: 'NORMAL',
    unread: true,
  },
  {
    to: 'discharge-planning',
    by: 'Amelia',
    at: [1, '14:30'],
    subject: 'Bed 9: transport home',
    message: 'Ready to go, lives on the second floor without a lift. Needs two people and oxygen.',
    priority: 'NORMAL',
    claimed: 'Naomi',
    replies: [['Naomi', [0, '8:20'], 'Transport is booked for 11 AM.']],
    unread: true,
  },
  {
    to: 'renal',
    by: 'Amelia',
    at: [1, '17:10'],
    subject: 'Bed 2: fluid before the transfer',
    message: 'Three litres up since Sunday, creatinine 210. Furosemide or a session?',
    priority: 'HIGH',
    claimed: 'Leila',
    replies: [['Leila', [0, '8:18'], 'Furosemide 80 mg now. I will see him at 10.']],
    unread: true,
  },
  {
    to: 'pharmacy',
    by: 'Amelia',
    at: [2, '10:40'],
    subject: 'Apixaban with itraconazole',
    message: 'Aspergillus on the lavage. Reduce, or change to enoxaparin while he is in?',
    priority: 'HIGH',
    claimed: 'Grace',
    closed: { at: [2, '12:15'], note: 'Changed to enoxaparin 60 mg twice daily, levels on day 3.' },
    replies: [['Grace', [2, '11:02'], 'Enoxaparin is safer, his eGFR is 71.']],
  },
  {
    to: 'ct-and-mr-booking',
    by: 'Samir',
    at: [0, '8:01'],
    subject: 'CTPA before the round',
    message: 'Bed 12, right lower zone change on the film. Contrast is fine, eGFR 71.',
    priority: 'URGENT',
    patient: 'harold-finchley',
    claimed: 'Yuki',
  },
  {
    to: 'respiratory',
    by: 'Ruth',
    at: [0, '7:40'],
    subject: 'Marion Tate: breathless for two weeks',
    priority: 'NORMAL',
    claimed: 'Amelia',
    type: 'GUEST_INBOUND',
    category: 'resp-referral',
    replies: [
      [
        'Ruth',
        [0, '7:40'],
        'Marion Tate, 68, COPD. Breathless on the flat for two weeks, sats 91 % on air this morning.',
      ],
      ['Amelia', [0, '7:52'], 'Thank you. Did she finish the steroid course from February?'],
      ['Ruth', [0, '7:55'], 'Yes, on Mar 02. No fever, CRP 8 yesterday.'],
      [
        'Amelia',
        [0, '8:14'],
        'We can see her on Thursday at 10:30 in the chest clinic. Inhalers stay as they are until then.',
      ],
      ['Amelia', [0, '8:15'], 'If she drops below 88 % at rest, please send her in today.'],
      [
        'Mei',
        [0, '8:20'],
        'I will do a six-minute walk test at the same visit, so please ask her to wear flat shoes.',
      ],
      ['Ruth', [0, '8:26'], 'She can come on Thursday. I will tell her about the shoes and the 88 %.'],
    ],
  },
  {
    to: 'respiratory',
    by: 'Ruth',
    at: [2, '14:10'],
    subject: 'Alma Reyes: nebuliser at home?',
    priority: 'NORMAL',
    claimed: 'Mei',
    type: 'GUEST_INBOUND',
    closed: { at: [2, '14:40'] },
    replies: [
      ['Ruth', [2, '14:10'], 'Does she still need the nebuliser?'],
      ['Mei', [2, '14:32'], 'No, the spacer is enough. She can hand it in at the clinic.'],
    ],
  },
  {
    to: 'ct-and-mr-booking',
    by: 'Helen',
    at: [1, '10:05'],
    subject: 'Change my booking',
    priority: 'NORMAL',
    claimed: 'Yuki',
    type: 'GUEST_PATIENT_INBOUND',
    category: 'ctmr-booking',
    replies: [
      ['Helen', [1, '10:05'], 'I am in hospital with my husband on Friday. Is there another time?'],
      ['Yuki', [1, '10:20'], 'Of course. Monday at 9:15?'],
    ],
  },
  {
    to: 'respiratory',
    by: 'Amelia',
    guest: 'Neil',
    at: [1, '12:15'],
    subject: 'Beatrix Holloway: apixaban until September',
    message: 'Home since yesterday. Could you check her kidneys in four weeks?',
    priority: 'NORMAL',
    claimed: 'Amelia',
    type: 'GUEST_OUTBOUND',
  },
  {
    to: 'respiratory',
    by: 'Mei',
    guest: 'Bram',
    at: [1, '13:40'],
    subject: 'Your breathing exercises',
    priority: 'NORMAL',
    claimed: 'Mei',
    type: 'GUEST_PATIENT_OUTBOUND',
    replies: [
      ['Mei', [1, '13:40'], 'The sheet is attached. Three times a day, please, and tell me how it goes.'],
    ],
  },
]
