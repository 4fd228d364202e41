import type { CaseLabel, CaseRecord } from './cases'
import type { Identifier } from './identifiers'
import type { LoadState } from './people'
import type { Priority } from './priority'
import { Upsertable } from './upsertable'

export type TeamLevel =
  'ADMIN' | 'MEMBER' | 'ADMIN_INACTIVE' | 'MEMBER_INACTIVE' | 'PENDING_REQUEST' | 'PENDING_INVITE' | 'REMOVED'

/** Whether a member of this level works on the team's cases and takes part in its chat. */
export const takesPart = (level?: TeamLevel | null): boolean => level === 'ADMIN' || level === 'MEMBER'

/** Whether a person of this level is in the team, also while inactive. */
export const isInTeam = (level?: TeamLevel | null): boolean => /^(ADMIN|MEMBER)/.test(level ?? '')

export interface TeamMember {
  user_uid: string
  level: TeamLevel
  last_read?: number
  mute?: boolean
}

/** Who sends the cases: registered patients, other guests or colleagues. */
export type TeamCaseKind = 'patient' | 'guest' | 'standard'

/** A predefined subject for the cases of guests. */
export interface CaseCategory {
  /** Given by the server. */
  category_uid?: string
  type: TeamCaseKind
  category: string
  priority: Priority
  custom_response?: boolean
  custom_response_message?: string | null
  /** The category for cases whose subject the guest writes. */
  is_other_category?: boolean
  other_enabled?: boolean
  deleted?: boolean
}

/** The user's notification settings for a team. */
export interface TeamNotifications {
  notify?: 'YES' | 'NO'
  silent?: boolean
  /** "DIRECT": only what is directed to the user; "NEW_DIRECT": new cases as well. */
  team_chat?: { notify?: 'YES' | 'NEW_DIRECT' | 'DIRECT' | 'NO'; silent?: boolean }
  team_cases?: { notify?: 'YES' | 'DIRECT' | 'NO'; silent?: boolean; sms?: boolean; email?: boolean }
}

export interface KnownTeam {
  team_uid: string
  name: string | null
  description: string | null
  availability: string | null
  /** The text before the number of each case. */
  case_prefix: string | null
  date_created: number
  deleted: boolean
  image_hash: string | null
  members_count: number
  open_cases_count: number
  guest_case_counts: { OPEN?: number }
  org_uid: string | null
  public: boolean
  members: TeamMember[]
  _loadState: LoadState
  first_msg_id: number | null
  last_msg_id: number | null
  last_message_timestamp?: number | null
  myLevel: TeamLevel | null
  myActive: boolean | null
  myMute: boolean | null
  _myLastRead: number | null
  /** Members of the organisation join without approval. */
  approve_org_members: boolean
  /** The records of the team's cases that the client knows; the cases store keeps the list. */
  cases: CaseRecord[]
  case_categories: CaseCategory[]
  notifications: TeamNotifications
  /** Whether the team's work list is switched on. */
  powerlist_enabled: boolean | null
  hide_closed_guest_cases: boolean
  /** The uid of the owner, if this is the individual team of one person. */
  individual_uid?: string | null
  include_in_integrations?: boolean
  invite_only?: boolean
  /** The identifiers that new cases of guests start with. */
  case_identifiers?: Record<TeamCaseKind, Identifier[]>
  allow_guest_cases?: boolean
  allow_patient_cases?: boolean
  allow_outbound_cases?: boolean
  auto_reply_message?: string | null
  disclaimer?: string | null
  /** The public link through which guests write to the team. */
  guestCreateCaseLink?: string | null
}

export const KnownTeams = Upsertable<KnownTeam, 'team_uid'>('team_uid', {
  case_prefix: null,
  date_created: 0,
  deleted: false,
  description: null,
  availability: null,
  image_hash: null,
  members_count: 0,
  open_cases_count: 0,
  guest_case_counts: {},
  name: null,
  org_uid: null,
  public: false,
  members: [],
  _loadState: 'LOAD',
  first_msg_id: null,
  last_msg_id: null,
  myLevel: null,
  myActive: null,
  myMute: null,
  _myLastRead: null,
  approve_org_members: false,
  cases: [],
  case_categories: [],
  notifications: {},
  powerlist_enabled: null,
  hide_closed_guest_cases: false,
})

export interface TeamLabelList {
  team_uid: string
  labels: CaseLabel[]
}

export const TeamLabels = Upsertable<TeamLabelList, 'team_uid'>('team_uid', { labels: [] })
