/*
 * Describes the organisations that the sandbox starts with, in a short form that is easy to edit.
 * People are given by first name and times as days before today with a clock time, and seedOrgs
 * turns both into uids and timestamps when it builds the world. Ordinary members are not listed
 * here, as they come from the positions on people's profiles. The neighbouring organisations are
 * added at the end of the list.
 */
import type { KnownOrg, OrgLevel } from '../../src/core/records/orgs'
import type { Priority } from '../../src/core/records/priority'
import { otherOrgs } from '../account/neighbours'
import { personUid } from '../account/people'
import { places } from '../places'
import { uidOf } from '../uid'

interface SeedPost {
  /**
   * Zero means today. It also decides the read state: seedOrgs marks posts with a higher number as
   * read by everybody in the organisation, and leaves those of today as addPost created them.
   */
  daysAgo: number
  time: string
  /**
   * First name of the author, which seedOrgs passes through personUid, as it does with the names
   * in likes.
   */
  by: string
  /** Whether the post is published in the author's name. */
  own?: boolean
  /**
   * From here on, the fields other than likes reach addPost unchanged, as if they came from a
   * form.
   */
  subject: string
  content: string
  priority?: Priority
  /**
   * Without this, only members and admins can read the post. Followers from outside do not get it.
   */
  public?: boolean
  likes?: string[]
}

/**
 * The name becomes part of the uid, so renaming an organisation breaks each place that calls uidOf
 * with the old name, such as the tests.
 */
export interface SeedOrg {
  /** The name in `org:harbourside`. */
  name: string
  /**
   * Spread over the defaults of seedOrgs, so a value for approved, deleted or public given here
   * wins.
   */
  record: Partial<KnownOrg>
  /** By first name, the levels of people who are not ordinary members. */
  levels: Record<string, OrgLevel>
  /**
   * First names again. Following is separate from levels, so a person may stand in both, like the
   * one who follows the first organisation while their request to join is pending.
   */
  followers?: string[]
  /** Oldest first. */
  posts?: SeedPost[]
}

/**
 * The tests depend on details of this list: the second organisation has a single admin, who
 * therefore cannot step down, and the default admin of the first cannot be removed. The feature
 * SINGLE_SIGN_ON also has effects beyond the record, since seedOrgs then gives the members login
 * flags and orgFor adds the sso_urls. A level given here wins over the MEMBER that a position on
 * the profile would bring, and it makes somebody part of the organisation even without such a
 * position.
 */
export const orgs: SeedOrg[] = [
  {
    name: 'harbourside',
    record: {
      org_name: 'Harbourside',
      description: 'Teaching hospital with 420 beds, a renal unit and a respiratory ward that never sleeps.',
      locations: [places.harbourside],
      approve_domains: '@harbourside.example, @zozi.example',
      pre_approve: true,
      allow_direct_registration: true,
      org_features: [
        'TEAMS_CREATE',
        'GUEST_TEAMS',
        'PATIENT_CASES',
        'OUTBOUND_CASES',
        'WEB_CALL',
        'SINGLE_SIGN_ON',
        'TEAM_POWERLIST',
        'PREVIEW_CASE_IDENTIFIERS',
        'AI_CASE_SUMMARY',
      ],
      sso_provider: 'AZURE_ENTRA_ID',
      sso_auto_join: true,
      org_default_admin: personUid('esther'),
      org_default_teams: [{ team_uid: uidOf('team:discharge-planning') }],
    },
    levels: { amelia: 'ADMIN', esther: 'ADMIN', ada: 'PENDING_REQUEST', desmond: 'REMOVED' },
    followers: ['amelia', 'tom', 'grace', 'ada'],
    posts: [
      {
        daysAgo: 40,
        time: '9:00',
        by: 'esther',
        subject: 'Welcome to the Harbourside news',
        content: 'Bed meetings, closures and anything that changes your shift will be posted here.',
        public: true,
        likes: ['amelia', 'hana', 'grace'],
      },
      {
        daysAgo: 26,
        time: '11:15',
        by: 'grace',
        own: true,
        subject: 'Anticoagulation chart, new version',
        content: 'The dose and the reason now stand on the front page. Please bin the blue ones.',
        likes: ['tom'],
      },
      {
        daysAgo: 19,
        time: '16:40',
        by: 'esther',
        subject: 'Lifts in the north wing',
        content: 'Lift 2 is out until Friday. Bed transfers go through the link corridor on level 3.',
      },
      {
        daysAgo: 13,
        time: '8:05',
        by: 'leila',
        own: true,
        subject: 'Potassium results by phone',
        content: 'Any potassium above 6.0 is now rung through to the ward as well as released on screen.',
        priority: 'HIGH',
        likes: ['amelia', 'priya'],
      },
      {
        daysAgo: 8,
        time: '12:30',
        by: 'amelia',
        subject: 'Simulation afternoon: NIV on the ward',
        content: 'Thursday 2 PM in the education centre. Bring a colleague, we have two machines.',
        public: true,
        likes: ['mei', 'tom', 'priya', 'joseph'],
      },
      {
        daysAgo: 4,
        time: '17:20',
        by: 'esther',
        subject: 'Night staffing over the long weekend',
        content: 'The roster is final. Swaps go through the after hours manager.',
      },
      {
        daysAgo: 1,
        time: '14:10',
        by: 'grace',
        own: true,
        subject: 'Meropenem stock is back',
        content: 'Restrictions are lifted. Approval by infectious diseases stays.',
      },
      {
        daysAgo: 0,
        time: '7:30',
        by: 'esther',
        subject: 'Theatre 3 is closed until 2:00 PM',
        content: 'Air handling fault. Urgent cases move to theatre 5, the list is on the board.',
        priority: 'URGENT',
      },
    ],
  },
  {
    name: 'northside-imaging',
    record: {
      org_name: 'Northside Imaging',
      description: 'CT, MR and ultrasound for the northern hospitals.',
      locations: [places['northside-imaging']],
      invite_only: true,
      org_features: ['TEAMS_CREATE', 'GUEST_TEAMS', 'PATIENT_CASES'],
    },
    levels: { yuki: 'ADMIN', amelia: 'MEMBER', samir: 'MEMBER', hana: 'PENDING_INVITE' },
    followers: ['owen', 'leila'],
    posts: [
      {
        daysAgo: 10,
        time: '10:00',
        by: 'yuki',
        subject: 'New contrast form',
        content: 'One page, with the eGFR at the top. Requests without it wait.',
        public: true,
        likes: ['samir'],
      },
      {
        daysAgo: 2,
        time: '15:45',
        by: 'yuki',
        subject: 'MR 2 is up again',
        content: 'Bookings for Wednesday are open.',
        public: true,
      },
    ],
  },
  ...otherOrgs,
]
