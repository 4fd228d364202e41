import type { ProfessionEntry } from '../records/own-user'
import type { PlaceLabel } from '../records/people'
import type { BareRequest, Request } from './envelope'

export interface Suburb extends PlaceLabel {
  id: string
}

/** A hospital, clinic or practice. */
export interface MedicalLocation extends PlaceLabel {
  mloc_uid: string
}

export interface NewMedicalLocation {
  type: 'Hospital' | 'Clinic' | 'HeadOffice' | 'Pharmacy' | null
  label: string | null
  address_street: string | null
  suburbPostcode: Suburb | null
  phone: string | null
  fax: string | null
  email: string | null
  website: string | null
}

export interface ListQuery {
  searchText: string | null
  limit?: number
}

/** The lists that forms choose from; before signing in they are fetched over HTTP. */
export interface PickLists {
  'find-suburb-postcode': Suburb
  'find-medical-location': MedicalLocation
  'find-medical-specialty': ProfessionEntry
  'find-medical-profession': ProfessionEntry
}

export interface NetworkQuery {
  searchText: string | null
  /** People when not given. */
  only?: 'users' | 'teams' | 'orgs'
  /** People: ids; either may match. */
  specialty?: string | null
  profession?: string | null
  org_uid?: string | null
  /** Teams: those of these organisations. */
  orgPool?: string[]
  /** Organisations. */
  exclude?: string[]
  page?: number
  pageSize?: number
}

/** Names the one record that was found. */
export interface FoundEntity {
  user_uid?: string
  team_uid?: string
  org_uid?: string | null
}

export interface EntityContext {
  interactWith: 'user' | 'org' | 'team'
  interactions: string[]
}

export interface SearchQuery {
  searchText: string
  /** An index, "::" and the uid that it is limited to; one empty text searches everything. */
  prefixes: string[]
  pageSize: number
  /** From 1. */
  page?: number
  order?: 'DATE' | 'RELEVANCE'
  exclude?: string[]
  /** Epoch milliseconds. */
  filterDates?: { start: number | null; end: number | null }
  itemTypes?: string[]
}

type Hit<Type extends string, Fields> = { type: Type; timestamp?: number | null } & Fields

interface FoundMessage {
  msg_id: number
  message: string
  /** The sender. */
  user_uid: string
}

interface FoundPatient {
  patient_uid: string
  patient_name: string
}

export interface SearchResult {
  sid: string
  result:
    | Hit<'chat_message', FoundMessage & { group_uid: string }>
    | Hit<'team_message', FoundMessage & { team_uid: string }>
    | Hit<'case_message', FoundMessage & { case_keys: string[] }>
    | Hit<'case', { case_key: string }>
    | Hit<'user', { user_uid: string }>
    | Hit<'team', { team_uid: string }>
    | Hit<'org', { org_uid: string }>
    | Hit<'org_post', { org_uid: string; post_id: number; subject: string }>
    | Hit<'patient_card', FoundPatient & { tags?: string[] }>
    | Hit<'patient_card_note', FoundPatient & { user_uid: string; note: string; log_id: number }>
}

/** A report, or a request for the bucket that takes its attachments. */
export type FeedbackForm = { getBucket: 'feedback' } | { getBucket?: undefined; [field: string]: unknown }

type ListRequests = { [List in keyof PickLists]: Request<ListQuery, PickLists[List][]> }

export interface LookupRequests extends ListRequests {
  'add-medical-location': Request<NewMedicalLocation, MedicalLocation>
  'search-network': Request<NetworkQuery, FoundEntity[], { nextPage: boolean }>
  'suggested-entities': Request<EntityContext, FoundEntity[]>
  search: Request<SearchQuery, SearchResult[]>
  /** The answer is the name of the bucket, without an envelope. */
  'feedback-form': BareRequest<FeedbackForm & { url: string }, string>
}
