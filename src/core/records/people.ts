import type { PhoneValue } from './identifiers'
import { Upsertable } from './upsertable'

export type LoadState = 'LOAD' | 'OK' | 'NOT_FOUND'
export type PresenceType = 'AVAILABLE' | 'AWAY' | 'BUSY' | 'OFFLINE' | 'DEACTIVATED'

export interface OnlineStatus {
  type?: PresenceType
  text?: string
}

export interface OrgPosition {
  org_uid: string
  org_position?: string
  org_position_primary?: boolean
  level?: string
}

export interface PlaceLabel {
  label?: string
  suburb?: string
  postcode?: string
  state?: string
  country_code?: string
}

export interface TransientPerson {
  type: 'CUSTOM_RECIPIENT'
  title_name: string
  first_name: string
  last_name: string
  email: string | null
  mobile_phone_obj: PhoneValue
}

export interface KnownUser {
  user_uid: string
  title_name: string
  first_name: string
  last_name: string
  /** Title, first and last name in one text. */
  fullName: string
  profession: { id?: string; label?: string } | string | null
  specialty: { id?: string; label?: string } | string | null
  deactivated: boolean | null
  status: string | null
  location: PlaceLabel
  image_hash: string | null
  org_positions: OrgPosition[]
  /** The organisations to which the user belongs, also without a position. */
  org_uids?: string[]
  online: boolean
  online_status: OnlineStatus
  is_guest: boolean
  is_patient: boolean
  /** Notifications are paused until this time, in epoch milliseconds. */
  pause_notifications_timestamp: number
  flags: string[]
  /** Set after the server has answered; "NOT_FOUND" if it does not know the person. */
  _loadState?: LoadState
  /** Not in the network: the server does not know this uid. */
  _transient?: boolean
  /** The details of a recipient outside the network, as the user entered them. Only this client has them. */
  transient?: TransientPerson
}

export const joinNames = (...names: (string | null | undefined)[]): string => names.filter(Boolean).join(' ')

export const KnownUsers = Upsertable<KnownUser, 'user_uid'>(
  'user_uid',
  {
    title_name: '',
    first_name: '',
    last_name: '',
    fullName: '',
    profession: null,
    specialty: null,
    deactivated: null,
    status: null,
    location: {},
    image_hash: null,
    org_positions: [],
    online: false,
    online_status: {},
    is_guest: false,
    is_patient: false,
    pause_notifications_timestamp: 0,
    flags: [],
  },
  (user) =>
    user.first_name
      ? { ...user, fullName: joinNames(user.title_name, user.first_name, user.last_name) }
      : user,
)

export interface ContactGroup {
  contact_group_uid: string
  contact_group_name?: string | null
  contact_uids?: string[]
  image_hash?: string | null
  /** The name to show. */
  _label?: string
}

export const addContactGroupLabel = (group: ContactGroup): ContactGroup => ({
  _label: group.contact_group_name || 'Untitled Contact Group',
  ...group,
})
