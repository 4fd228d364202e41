import type { Identifier, PhoneValue } from './identifiers'
import type { LoadState } from './people'
import type { Priority } from './priority'
import { Upsertable } from './upsertable'

export interface CaseLabel {
  label: string
  flags?: string[]
  /** In the list of a team: whether any of its cases has the label. */
  in_use?: boolean
}

/** Something that a case asks one person to do. */
export interface Actionable {
  user_uid: string
  label: 'ASK_IDENTIFIERS' | 'CASE_MENTION' | string
  meta?: { data?: string[]; msg_id?: number; [other: string]: unknown }
  active: boolean
  date_modified: number
}

export type CaseType =
  'STANDARD' | 'GUEST_INBOUND' | 'GUEST_OUTBOUND' | 'GUEST_PATIENT_INBOUND' | 'GUEST_PATIENT_OUTBOUND'

export interface CaseContact {
  email?: string | null
  mobile_phone_obj?: PhoneValue
  first_name?: string
  last_name?: string
}

export interface CaseRecord {
  /** The team uid and the case id, joined by a colon: ids alone are unique only within a team. */
  case_key: string
  case_id: number | null
  team_uid: string | null
  group_uid: string | null
  user_uid: string | null
  patient_uid: string | null
  claimed_by: string | null
  claimed_sub_level: string | null
  claimed_from_team: string | null
  date_created: number | null
  first_msg_id: number | null
  last_chats: unknown[] | null
  last_touch: number | null
  subject: string | null
  message: string | null
  priority: Priority | null
  state: 'OPEN' | 'CLOSED' | null
  state_since: number | null
  labels: CaseLabel[]
  identifiers: Identifier[]
  /** The values of the identifiers in one text, to search in. */
  s_identifiers: string | null
  deleted: boolean
  meta: { reference_id?: string; [other: string]: unknown } | null
  teams_with_access: string[]
  actionables: Actionable[]
  /** How a guest can be reached. */
  case_contact: CaseContact | null
  _loadState: LoadState
  /** The person to whom the case was sent, when it went to their individual team alone. */
  individual_uid?: string | null
  case_type?: CaseType | null
  original_case_type?: CaseType | null
  original_guest_case_key?: string | null
  category_uid?: string | null
  team_name?: string | null
  last_message_timestamp?: number | null
  /** The server's order by state and by priority. */
  status_weight?: number
  priority_weight?: number
}

export const Cases = Upsertable<CaseRecord, 'case_key'>('case_key', {
  case_id: null,
  claimed_by: null,
  claimed_sub_level: null,
  claimed_from_team: null,
  date_created: null,
  first_msg_id: null,
  group_uid: null,
  last_chats: null,
  last_touch: null,
  message: null,
  patient_uid: null,
  priority: null,
  state: null,
  state_since: null,
  subject: null,
  team_uid: null,
  user_uid: null,
  labels: [],
  identifiers: [],
  s_identifiers: null,
  deleted: false,
  meta: null,
  teams_with_access: [],
  actionables: [],
  case_contact: null,
  _loadState: 'LOAD',
})

/** Whether the case is open. A case that the server no longer gives to the user does not count as open. */
export const isOpenCase = ({ state, _loadState }: CaseRecord): boolean =>
  state === 'OPEN' && _loadState !== 'NOT_FOUND'

/** Whether the viewer can no longer read the case. Its creator still can if the client has loaded it. */
export const isOutOfSight = ({ _loadState, subject, user_uid }: CaseRecord, viewer?: string): boolean =>
  _loadState === 'NOT_FOUND' && !(subject && user_uid === viewer)
