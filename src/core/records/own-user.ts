import type { PhoneValue } from './identifiers'
import type { OnlineStatus, OrgPosition } from './people'

/** A right given by the staff to a person, an organisation or a team. */
export interface UserFeature {
  identifier: string
  org_uid?: string | null
  team_uid?: string | null
  user_uid?: string | null
}

/** A way to sign in. */
export interface UserIdentity {
  auth_type: string
  username?: string
}

/** A place of work. */
export interface UserLocation {
  mloc_uid: string
  label?: string
  provider_no?: string | null
  primary?: boolean
  date_added?: number
}

export interface RegistrationStatus {
  completed?: boolean
  /** Field name to message. */
  errors?: Record<string, string>
}

/** Data of the client that the server stores for the user. Screens add keys of their own. */
export interface UserAttr {
  /** Names of features that are switched on for this user. */
  features: string[]
  pinnedMsgGroups?: string[]
  unpinnedTeams?: string[]
  hide_team_logs?: boolean
  focusMode?: boolean
  seenFocusModeAbout?: boolean
  dnsWhatsNew?: boolean
  pwa?: string
  /** The page on which an unfinished registration continues. */
  regoInitData?: { path?: string; directOrgUid?: string; directValid?: boolean }
  [key: string]: unknown
}

interface NotificationLevel {
  /** "DIRECT": only what is directed to the user. */
  notify?: 'YES' | 'DIRECT' | 'NO'
  silent?: boolean
  sms?: boolean
  email?: boolean
}

export interface NotificationSettings extends NotificationLevel {
  /** The id of the sound. */
  sound?: string
  messages?: NotificationLevel
  patients?: NotificationLevel
  cases?: NotificationLevel & { notify?: 'YES' | 'NO' }
}

export interface UserSettings {
  /** Notifications are paused until this time, in epoch milliseconds. */
  pause_notifications_timestamp?: number | null
  notifications?: NotificationSettings
  [key: string]: unknown
}

export interface ProfessionEntry {
  id: string
  label: string
  license_required?: boolean
}

/** The signed-in user. All fields are missing while no user is signed in. */
export interface OwnUser {
  user_uid?: string
  /** The session token. */
  token?: string
  email?: string
  title_name?: string
  first_name?: string
  last_name?: string
  /** Title, first and last name in one text. */
  fullName?: string
  /** ISO 3166 alpha-2. */
  country?: string
  profession?: ProfessionEntry | null
  specialty?: { id: string; label: string } | null
  mobile_phone_obj?: PhoneValue | null
  post_code?: string | null
  license_number?: string | null
  about?: string | null
  image_hash?: string | null
  org_positions?: OrgPosition[]
  online_status?: OnlineStatus | null
  approved?: boolean
  /** The e-mail address is confirmed. */
  validated?: boolean
  deactivated?: boolean
  deleted?: boolean
  is_guest?: boolean
  is_patient?: boolean
  mfa_enabled?: boolean
  /** The person's own team, through which cases reach them. */
  individual_team_uid?: string | null
  registrationStatus?: RegistrationStatus
  user_attr?: Partial<UserAttr>
  locations?: UserLocation[]
  features?: UserFeature[]
  /** Staff roles, for example "ADMIN". */
  auths?: string[]
  user_identifiers?: UserIdentity[]
}

/** The stored data with which a reloaded page signs in again. */
export interface StoredSession {
  userObj?: Pick<
    OwnUser,
    'user_uid' | 'token' | 'approved' | 'validated' | 'registrationStatus' | 'user_attr'
  >
  deviceId?: string
  /** The Microsoft Teams account that the session belongs to. */
  aadObjId?: string
}

/** The second factor of signing in. */
export interface MFADevice {
  auth_type: 'VIRTUAL' | 'SMS'
  active: boolean
  /** All but the last digits are asterisks. */
  mobile_phone?: string
}

/** One signed-in device. */
export interface UserSession {
  /** The session token or the beginning of it. */
  token: string
  device?: { vendor?: string; model?: string }
  os?: { name?: string; version?: string }
  browser?: { name?: string; version?: string }
  last_used?: number | string
}
