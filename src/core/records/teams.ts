import type { LoadState } from './people'
import type { CaseLabel } from './cases'
import { Upsertable } from './upsertable'

export type TeamLevel =
  'ADMIN' | 'MEMBER' | 'ADMIN_INACTIVE' | 'MEMBER_INACTIVE' | 'PENDING_REQUEST' | 'PENDING_INVITE' | 'REMOVED'

export interface TeamMember {
  user_uid: string
  level: TeamLevel
  last_read?: number
  mute?: boolean
}

export interface CaseCategory {
  category_uid?: string
  label: string
  type?: 'patient' | 'guest' | 'standard'
  deleted?: boolean
  [other: string]: unknown
}

export interface TeamNotifications {
  notify?: boolean
  silent?: boolean
  [area: string]: unknown
}

export interface KnownTeam {
  team_uid: string
  name: string | null
  description: string | null
  availability: string | null
  /** Stands before the number of each case. */
  case_prefix: string | null
  date_created: number
  deleted: boolean
  image_hash: string | null
  members_count: number
  open_cases_count: number
  guest_case_counts: Record<string, number>
  org_uid: string | null
  public: boolean
  members: TeamMember[]
  _loadState: LoadState
  first_msg_id: number | null
  last_msg_id: number | null
  myLevel: TeamLevel | null
  myActive: boolean | null
  myMute: boolean | null
  _myLastRead: number | null
  approve_org_members: boolean
  cases: unknown[]
  case_categories: CaseCategory[]
  notifications: TeamNotifications
  /** Whether the team's work list is switched on. */
  powerlist_enabled: boolean | null
  hide_closed_guest_cases: boolean
  [setting: string]: unknown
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
