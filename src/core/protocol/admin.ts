/*
 * Types the traffic of the staff console: what each request takes and answers, and what the server
 * sends unasked. `AdminRequests` maps a request name to its payload, its data and, for some,
 * further reply fields; `AdminPushes` maps push names to their content. The row types each
 * describe one line of a report, and `OneUser` is the shared base of payloads and records that
 * name a user. Nothing here exists at run time, so a reply that differs from its type goes
 * unnoticed by these declarations.
 */
import type { Integration } from '../records/integrations'
import type { BareRequest, Request } from './envelope'
import type { IntegrationForm } from './integrations'
import type { NetworkQuery } from './lookups'
import type { OrgRecord } from './orgs'
import type { TeamRecord } from './teams'

interface OneUser {
  user_uid: string
}

/** A way to sign in, as the staff see it. */
export interface LoginMethod {
  username: string
  /**
   * The literals only document known values: together with `string` the union is plain `string`,
   * so a `switch` over it needs a default branch.
   */
  auth_type: 'email_password' | 'sso_saml2' | 'sso_oidc' | 'mobile_otp' | string
  /** The organisation or provider behind single sign-on. */
  sso_login_entity?: string | null
  sso_login_url?: string | null
}

/** A person as the staff see them. */
export interface AdminUser extends OneUser {
  title_name: string
  first_name: string
  last_name: string
  email: string | null
  usernames: string[]
  user_features: string[]
  /**
   * This flag and the next two are independent: the type allows a user who is both deactivated and
   * deleted, so no single one gives the whole state.
   */
  approved: boolean
  deactivated: boolean
  deleted: boolean
  is_guest: boolean
  is_patient: boolean
  login_methods: LoginMethod[]
}

/**
 * `entity_type` tells which kind of record `entity_id` belongs to. The same shape serves adding
 * and removing, so the request name alone decides the direction.
 */
export interface FeatureChange {
  entity_type: 'org' | 'user' | 'team'
  entity_id: string
  features: string[]
}

/** Dates are epoch milliseconds in all reports. */
export interface BillingRow {
  first_name: string
  last_name: string
  date_registered: number
  org_uids: string[]
  org_names: string[]
  teams: string
  last_login: number | null
  week_active: boolean
  month_active: boolean
}

export interface GuestCaseRow {
  org_name: string
  team_name: string
  team_uid: string
  case_prefix: string
  case_id: number
  case_type: string
  state: string
  subject: string
  case_origin: string | null
  creator_name: string
  /**
   * The type does not tie this to `date_claimed`, so check each for null before use.
   */
  claimer_name: string | null
  date_created: number
  date_claimed: number | null
  date_closed: number | null
  closing_notes: string | null
}

export interface UserActivityRow extends OneUser {
  email: string | null
  first_name: string
  last_name: string
  org_name: string | null
  active_last_week: boolean
  active_last_month: boolean
}

export interface PharmacyRow {
  date_created: number
  org_uid: string
  org_name: string
  address: string
  state: string
  members_count: number
  pharmacy_members: number
  medadvisor_reference_id: string
}

export interface CaseActivityRow {
  case_sent: number
  org_name: string
  user_email: string
  first_name: string
  last_name: string
  case_subject: string
  pharmacy_states: string[]
  receiver_name: string
  receiver_email: string | null
  receiver_mobile: string | null
  receiver_date_registered: number
  receiver_last_read: number | null
}

type OrgCounts =
  | 'org_members'
  | 'new_org_members'
  | 'active_org_members'
  | 'teams'
  | 'new_teams'
  | 'standard_cases'
  | `${'referrer' | 'patient'}_${'inbound' | 'outbound'}_cases`

/**
 * Prefixes each count, so `referrer_inbound_cases` becomes `total_referrer_inbound_cases`; six
 * plain names and four combinations give ten number fields. This is an alias because an interface
 * can't hold a mapped type.
 */
export type OrgCountsRow = { [Count in OrgCounts as `total_${Count}`]: number } & {
  org_uid: string
  org_name: string
  parent_org_name: string | null
  reference_uid: string | null
  deleted: boolean
}

/**
 * `Type` is a literal, so `type` still tells users, teams and orgs apart if the three lists are
 * merged.
 */
interface GrowthEntry<Type extends string> {
  id: string
  type: Type
  name?: string
}

/** The whole network at one moment. */
export interface GrowthData {
  users: (GrowthEntry<'user'> & { is_guest: boolean })[]
  teams: (GrowthEntry<'team'> & { members: string[] })[]
  orgs: (GrowthEntry<'org'> & { members: string[]; teams: string[] })[]
}

export interface HelpMessage {
  enabled: boolean
  message: string
}

/** An integration with the member to whom it belongs. */
export type AdminIntegration = Integration & { userObj: OneUser & { first_name: string; last_name: string } }

/**
 * Used by both the reply and the push; the push makes it partial, so there the list may be
 * missing.
 */
export interface SentUpgrades {
  sentUserUids: string[]
}

/** A developer setting; the value is JSON text. */
export interface RandomStuff {
  key: string
  /**
   * Callers must serialise before sending and parse after reading; the compiler accepts any text
   * here, valid JSON or not.
   */
  value: string
}

/**
 * Each action becomes a request by itself: `approve` gives `admin-approve-user` with a `user_uid`.
 * Adding one here extends `AdminRequests` without a further entry.
 */
type UserAction = 'approve' | 'activate' | 'deactivate' | 'delete' | 'restore'

/** The requests of the staff console. Each requires a certain access level. */
export interface AdminRequests extends Record<`admin-${UserAction}-user`, Request<OneUser>> {
  'admin-search-users': Request<{ searchText: string | null }, AdminUser[]>
  'admin-search-orgs': Request<NetworkQuery, OrgRecord[], { nextPage: boolean }>
  'admin-search-teams': Request<NetworkQuery, TeamRecord[]>
  'admin-reset-password-for-user': Request<OneUser>
  'admin-upgrade-guest-user': Request<OneUser>
  /** The answer has its data in `body`. */
  'get-sent-guest-upgrade-user-uids': Request<void, unknown, { body: { data: SentUpgrades } }>
  'admin-toggle-approve-org': Request<{ org_uid: string }>
  'admin-add-features': Request<FeatureChange>
  'admin-remove-features': Request<FeatureChange>

  'admin-billing-info': Request<{ org_uids: string[] }, BillingRow[]>
  'admin-guest-case-volume': Request<{ org_uids: string[] }, GuestCaseRow[]>
  'admin-user-activity': Request<void, UserActivityRow[]>
  'admin-medadvisor-pharmacy-list': Request<void, PharmacyRow[]>
  'admin-medadvisor-case-activity': Request<
    { case_type: 'GUEST_OUTBOUND' | 'GUEST_PATIENT_OUTBOUND' },
    CaseActivityRow[]
  >
  'admin-orgs-counts': Request<{ startDate: number; endDate: number }, OrgCountsRow[]>
  'admin-growth-data': Request<{ timestamp: number }, GrowthData>

  /** The new integrations arrive as a push. */
  'admin-bulk-integrations': Request<{ org_uid: string; integration: IntegrationForm }>
  'admin-get-integrations': Request<{ org_uid: string }, AdminIntegration[]>

  /** Allowed for all users, because the help account greets new users. */
  'admin-get-help-account': Request<void, OneUser>
  'admin-get-help-message': Request<void, HelpMessage>
  'admin-set-help-message': Request<HelpMessage, HelpMessage>
  'admin-get-random-stuff': Request<void, RandomStuff[]>
  'admin-set-random-stuff': Request<RandomStuff>
  /** The replies are shown as they are. */
  'search-index-methods': BareRequest<{ method: 'REINDEXALL' }, unknown>
  'search-reindex-type': BareRequest<{ type: string }, unknown>
}

/**
 * Bulk integrations come as one record or as a list, so a handler must accept both.
 */
export interface AdminPushes {
  'new-admin-bulk-integrations': AdminIntegration | AdminIntegration[]
  'sent-guest-upgrade-user-uids': Partial<SentUpgrades>
}
