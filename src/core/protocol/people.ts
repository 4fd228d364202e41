/*
 * Types the requests and pushes about people: contacts, profiles, contact groups, reports and
 * online status. The contact list requests answer with plain strings, while `get-contact-objs`
 * takes a list of strings and answers with partial user records. Creating or editing a group
 * answers with a `ContactGroup`, the same type that `push-contact-group` carries.
 */
import type { UserLocation } from '../records/own-user'
import type { ContactGroup, KnownUser, OnlineStatus, OrgPosition } from '../records/people'
import type { Request } from './envelope'

/** The profile of a person, with more fields than the record that all users get. */
export interface ContactProfile extends Partial<Omit<KnownUser, 'location' | 'org_positions'>> {
  about?: string
  country?: string
  locations?: UserLocation[]
  /** The primary one of the locations. */
  location?: UserLocation
  /**
   * `Omit` drops this field and `location` from the base, so that the profile can declare its own
   * types for them.
   */
  org_positions?: (OrgPosition & { org_name?: string })[]
  contacts?: { user_uid: string }[]
}

export interface UserReport {
  user_uid: string
  /**
   * Must be present even when null, unlike `otherReason`, which may be left out.
   */
  reason: string | null
  comment: string | null
  otherReason?: string | null
}

interface GroupMembers {
  contact_group_uid: string
  contact_uids: string[]
}

export interface PeopleRequests {
  'get-contact-objs': Request<string[], Partial<KnownUser>[]>
  'my-contacts-array': Request<void, string[]>
  'my-team-contacts-array': Request<void, string[]>
  'people-i-may-know': Request<void, string[]>
  'my-contact-groups': Request<void, ContactGroup[]>
  'contact-profile': Request<{ contact_uid: string }, ContactProfile>
  'remove-contact': Request<{ contact_uid: string }>
  'contact-group-create': Request<{ contact_uids: string[] }, ContactGroup>
  'contact-group-add-user': Request<GroupMembers, ContactGroup>
  'contact-group-remove-user': Request<GroupMembers, ContactGroup>
  'contact-group-save-meta': Request<ContactGroup, ContactGroup>
  'contact-group-save-image': Request<{ contact_group_uid: string; image: string | null }, ContactGroup>
  /** Carries and returns the uid. */
  'contact-group-delete': Request<string, string>
  'report-user': Request<UserReport>
  'find-contacts': Request<{ searchText: string }, Partial<KnownUser>[]>
  /** Null clears the status. */
  'set-user-online-status': Request<OnlineStatus | null>
}

/**
 * A handler of `push-contact-group` has to accept one group as well as a list, and
 * `update-contact` may lack any field.
 */
export interface PeoplePushes {
  'add-contact': unknown
  'push-contact-group': ContactGroup | ContactGroup[]
  'remove-contact-group': string
  'update-contact': Partial<KnownUser>
  'remove-contact': string
}
