import type { Actionable, CaseContact, CaseRecord, CaseType } from '../records/cases'
import type { Priority } from '../records/priority'
import type { Request } from './envelope'

interface OneCase {
  team_uid: string
  case_id: number
}

/** Where the next page of a case list begins. */
export interface CaseCursor {
  case_key: string
  group_uid: string | null
  team_uid: string | null
  case_id: number | null
  date_created: number | null
  last_message_timestamp: number | null
}

export interface CaseFilters {
  state?: ('OPEN' | 'CLOSED')[]
  claimed?: boolean
  claimedByUser?: boolean
  claimedByOtherUser?: boolean
  /** Also the cases that the user claimed in other teams. */
  teamOrclaimd?: boolean
  unread?: boolean
  label?: string
  category_uid?: string
  searchString?: string
  olderThan?: Partial<CaseCursor>
}

export interface CaseSort {
  by: 'date_created' | 'priority_weight' | 'status_weight' | 'last_message_timestamp'
  order: 'ASC' | 'DESC' | 'desc'
  /** The column of the work list. */
  id?: string
}

/** A page of a team's cases; without a team, of all the user's teams. */
export interface TeamCasesQuery {
  team_uid?: string
  case_prefix?: string | null
  filters?: CaseFilters
  sort?: CaseSort
  paging?: { limit: number; offset: number }
}

export type CaseObjsQuery =
  { case_keys: string[] } | { team_uid: string; state: 'OPEN' | 'CLOSED' } | TeamCasesQuery

/** A recipient outside the network, whose details the sender has entered. */
export interface TransientRecipient extends CaseContact {
  type: 'CUSTOM_RECIPIENT'
  title_name?: string | null
}

/** A new case, which is sent to each of the teams and people. */
export interface CaseForm {
  subject: string | null
  message?: string | null
  priority?: Priority
  patient_uid?: string | null
  team_uids?: string[]
  user_uids?: string[]
  /** The recipient of a case that is sent on behalf of the sender's team. */
  user_uid?: string | null
  /** The same for a recipient outside the network. */
  transient?: TransientRecipient | null
  case_type?: CaseType
  /** Only guests send this field and those below. */
  category_uid?: string | null
  case_origin?: string | null
  first_name?: string
  last_name?: string
}

export interface ClosingNote {
  closing_note?: string | null
  closing_note_type?: string
}

export type NewActionable = Pick<Actionable, 'user_uid' | 'label'> & Partial<Actionable>

export interface CaseRequests {
  'get-case-objs': Request<CaseObjsQuery, Partial<CaseRecord>[]>
  'team-create-case': Request<CaseForm, (OneCase & { group_uid: string })[]>
  'team-claim-case': Request<OneCase>
  'team-abandon-case': Request<OneCase>
  'team-change-case-state': Request<OneCase & { state: 'OPEN' | 'CLOSED'; meta?: ClosingNote }>
  'team-share-case': Request<OneCase & { new_team_uids: string[]; new_user_uids: string[] }>
  /** Removes the team's access to the conversation about a case. */
  'team-remove-case': Request<{ team_uid: string; group_uid: string }>
  'team-case-create-actionable': Request<OneCase & { actionable: NewActionable }>
  'team-case-edit-actionable': Request<OneCase & { actionable: Actionable; logMessage?: string }>
  /** Gives the uids of all people who may see the case, or of those in one organisation. */
  'team-case-users-with-access': Request<OneCase & { org_uid?: string }, string[]>
  'team-case-add-label': Request<OneCase & { label: string }>
  'team-case-remove-label': Request<OneCase & { label: string }>
  'ai-case-summary': Request<{ group_uid: string; team_uid: string }, { summary: string }>
}

export interface CasePushes {
  'case-push': Partial<CaseRecord> | Partial<CaseRecord>[]
}
