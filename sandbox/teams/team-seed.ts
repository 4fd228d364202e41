/*
 * Holds the fixed list of teams with which the sandbox starts, written in shorthand: people by
 * first name, organisations by short name. seedTeams in teams.ts walks through the list once,
 * turns the names into uids, lays each record over its own defaults and builds members, pins,
 * mutes and labels from the remaining fields. The entries are module data, shared by every world
 * created in the same process, so treat them as read-only. The tests look teams up by name, and
 * break if one they use is renamed.
 */
import type { CaseLabel } from '../../src/core/records/cases'
import type { KnownTeam, TeamLevel } from '../../src/core/records/teams'
import type { PlaceName } from '../places'
import { guestTemplate, patientTemplate } from './template-identifiers'

/**
 * The uid is not stored here but follows from the name: 'icu-outreach' becomes
 * uidOf('team:icu-outreach'), which stays the same after a restart. Names must be unique, because
 * the world keeps its teams in a map by uid and a second entry of the same name would replace the
 * first.
 */
interface SeedTeam {
  /** The name in `team:icu-outreach`. */
  name: string
  org: PlaceName
  /**
   * Spread over the defaults in seedTeams, so a value given here wins: discharge-planning sets
   * public to false where the default is true. A members list in here would have no effect, since
   * the one built from admins, members and levels is written after it. The name and the prefix are
   * required because seedTeams has no default for them.
   */
  record: Partial<KnownTeam> & { name: string; case_prefix: string }
  /** First names, separated by spaces. */
  admins?: string
  /**
   * Split at single spaces and added after the admins, in the order written, at level MEMBER.
   * Without it the team gets no ordinary members, as in sleep-lab. Put a person in only one of
   * admins, members and levels, because seedTeams does not look for duplicates.
   */
  members?: string
  /** Other levels, by first name. */
  levels?: Record<string, TeamLevel>
  /** Whether Amelia has not pinned the team to her menu. */
  unpinned?: boolean
  /**
   * Mutes the team for Amelia and stores silent notifications for her. She must be among the
   * team's people, as in pharmacy; otherwise seedTeams finds no member to mute and throws.
   */
  muted?: boolean
  /**
   * Without it the team gets no entry in the label map. An empty array would store an empty list
   * instead, since seedTeams only tests whether the field is truthy.
   */
  labels?: CaseLabel[]
}

/**
 * ICU Outreach and Respiratory both refer to this one array, and seedTeams stores the reference
 * without copying it. A label added to it in place would therefore show up in both teams, so
 * replace the array in the map to change the labels of one team.
 */
const labels: CaseLabel[] = [
  { label: 'Awaiting bed' },
  { label: 'Family meeting' },
  { label: 'Interpreter needed' },
  { label: 'Physio review' },
  { label: 'Infection control', flags: ['locked'] },
]

/**
 * The order counts: my-teams filters the map in the order of insertion, so its reply lists the
 * teams as they stand here. Some entries cover special states. In falls-prevention nobody has the
 * level ADMIN, so byAdmin refuses everybody; sleep-lab is deleted and stays out of my-teams. The
 * category uids are fixed texts by which applyForm recognises a category when a form comes back.
 */
export const teams: SeedTeam[] = [
  {
    name: 'icu-outreach',
    org: 'harbourside',
    record: {
      name: 'ICU Outreach',
      case_prefix: 'ICU',
      description:
        'Deteriorating patients on the wards, and everybody who left intensive care in the past two days.',
      availability: 'Day and night. For a MET call dial 777.',
      powerlist_enabled: true,
      approve_org_members: false,
    },
    admins: 'Ingrid Amelia',
    members: 'Tom Priya Mateo Dmitri Aroha Joseph Kwame',
    levels: { Benjamin: 'PENDING_REQUEST', Lachlan: 'PENDING_INVITE' },
    labels,
  },
  {
    name: 'respiratory',
    org: 'harbourside',
    record: {
      name: 'Respiratory',
      case_prefix: 'RESP',
      description: 'Ward 7B, the clinic and consults.',
      availability: 'Consults 8 AM to 5 PM, afterwards the medical registrar.',
      approve_org_members: true,
      allow_guest_cases: true,
      allow_outbound_cases: true,
      case_identifiers: { guest: guestTemplate, patient: [], standard: [] },
      auto_reply_message:
        "Thanks for contacting us! We'll be in touch with you shortly. In the meantime, please provide your Provider Number.",
      case_categories: [
        { category_uid: 'resp-referral', type: 'guest', category: 'New referral', priority: 'NORMAL' },
        {
          category_uid: 'resp-oxygen',
          type: 'guest',
          category: 'Home oxygen',
          priority: 'HIGH',
          custom_response: true,
          custom_response_message: 'Please send the latest gas with your request.',
        },
        {
          category_uid: 'resp-other',
          type: 'guest',
          category: 'Other',
          priority: 'NORMAL',
          is_other_category: true,
          other_enabled: true,
        },
      ],
    },
    admins: 'Amelia Tom',
    members: 'Priya Mei Samir Grace Bridget Luca Zainab Chloe Anh',
    levels: { Victor: 'MEMBER_INACTIVE', Wei: 'PENDING_INVITE' },
    labels,
  },
  {
    name: 'pharmacy',
    org: 'harbourside',
    record: {
      name: 'Pharmacy',
      case_prefix: 'PHAR',
      description: 'Supply, charts, anticoagulation and discharge medicines.',
      availability: 'Open 8 AM to 8 PM.',
    },
    admins: 'Grace',
    members: 'Amelia Sofia Arjun Tom',
    muted: true,
  },
  {
    name: 'palliative-care',
    org: 'harbourside',
    record: {
      name: 'Palliative Care',
      case_prefix: 'PALL',
      description: 'Symptoms, talks and syringe drivers.',
    },
    admins: 'Fiona',
    members: 'Amelia Grace Owen Leila Naomi',
    unpinned: true,
  },
  {
    name: 'renal',
    org: 'harbourside',
    record: { name: 'Renal', case_prefix: 'REN', description: 'Dialysis, transplants and electrolytes.' },
    admins: 'Leila',
    members: 'Hana Mariana Hugo Joseph',
  },
  {
    name: 'wound-clinic',
    org: 'harbourside',
    record: { name: 'Wound Clinic', case_prefix: 'WND', description: 'Tuesdays and Thursdays, room 6.' },
    admins: 'Owen',
    members: 'Kiri Amelia',
    unpinned: true,
  },
  {
    name: 'discharge-planning',
    org: 'harbourside',
    record: {
      name: 'Discharge Planning',
      case_prefix: 'DISC',
      description: 'Beds, transport and services at home.',
      public: false,
    },
    admins: 'Naomi Esther',
    members: 'Amelia Tom Ravi Gareth',
    unpinned: true,
  },
  {
    name: 'ct-and-mr-booking',
    org: 'northside-imaging',
    record: {
      name: 'CT and MR booking',
      case_prefix: 'CTMR',
      description: 'Appointments and contrast questions.',
      availability: 'Open business days, 8 AM to 6 PM',
      allow_patient_cases: true,
      case_identifiers: { guest: [], patient: patientTemplate, standard: [] },
      case_categories: [
        { category_uid: 'ctmr-booking', type: 'patient', category: 'Change my booking', priority: 'NORMAL' },
        { category_uid: 'ctmr-report', type: 'patient', category: 'My report', priority: 'NORMAL' },
        {
          category_uid: 'ctmr-other',
          type: 'patient',
          category: 'Other',
          priority: 'NORMAL',
          is_other_category: true,
          other_enabled: true,
        },
      ],
      disclaimer: 'In case of an emergency, call an ambulance on 000 or present to an emergency department.',
    },
    admins: 'Yuki Olivia',
    members: 'Amelia Samir Marcus',
  },
  {
    name: 'ultrasound',
    org: 'northside-imaging',
    record: { name: 'Ultrasound', case_prefix: 'US', description: 'At the bedside when it has to be.' },
    admins: 'Olivia',
    members: 'Amelia Samir',
    unpinned: true,
  },
  {
    name: 'falls-prevention',
    org: 'harbourside',
    record: { name: 'Falls Prevention', case_prefix: 'FALL', description: 'Since March nobody leads it.' },
    members: 'Ravi Chloe',
  },
  {
    name: 'sleep-lab',
    org: 'harbourside',
    record: { name: 'Sleep Lab', case_prefix: 'SLP', description: 'Moved to Northside.', deleted: true },
    admins: 'Bridget',
  },
  {
    name: 'home-respiratory-care',
    org: 'bayview',
    record: {
      name: 'Home Respiratory Care',
      case_prefix: 'HRC',
      description: 'Oxygen, home ventilation and masks',
      availability: 'Open business days, 8 AM to 5 PM',
    },
    admins: 'Anton',
    members: 'Noor',
  },
  {
    name: 'home-dialysis',
    org: 'bayside',
    record: {
      name: 'Home Dialysis',
      case_prefix: 'HD',
      description: 'Training and spare parts',
    },
    admins: 'Mirela',
    members: 'Femi',
  },
  {
    name: 'stroke-rehabilitation',
    org: 'hillside',
    record: { name: 'Stroke Rehabilitation', case_prefix: 'STR', description: 'Beds and day programme' },
    admins: 'Imogen',
  },
  {
    name: 'pulmonary-clinic',
    org: 'lakeview',
    record: {
      name: 'Pulmonary Clinic',
      case_prefix: 'PUL',
      description: 'Asthma, COPD and oxygen',
      availability: 'Monday to Friday, 9 AM to 4 PM',
      allow_guest_cases: true,
    },
    admins: 'Dana',
    members: 'Trevor',
  },
  {
    name: 'customer-care',
    org: 'zozi',
    record: { name: 'Customer Care', case_prefix: 'CARE', description: 'Questions about Zozi' },
    admins: 'Petra',
    members: 'Dev Sally',
  },
]
