import type { FileObj } from './files'
import type { LoadState, PlaceLabel } from './people'
import type { Priority } from './priority'
import { Upsertable } from './upsertable'

export type OrgLevel = 'ADMIN' | 'MEMBER' | 'PENDING_REQUEST' | 'PENDING_INVITE' | 'REMOVED' | 'FOLLOWER'

export interface OrgMember {
  user_uid: string
  level: OrgLevel
  org_position?: string
  org_position_primary?: boolean | null
  date_joined?: number
  flags?: string[]
}

export interface PostObj {
  post_id: number
  attached: Partial<FileObj>[] | null
  body: { content?: string } | null
  date_edited: number | null
  date_posted: number | null
  hasRead: boolean | null
  last_edited_by: string | null
  org_uid: string | null
  /** "user" for a post in the author's own name, null for one in the name of the organisation. */
  post_type: 'user' | null
  posted_by: string | null
  priority: Priority | null
  public: boolean | null
  /** How many people have read it. */
  read_by: number | null
  state: 'REMOVED' | null
  subject: string | null
  /** Uids of the people who like it. */
  likes?: string[]
}

export const PostObjs = Upsertable<PostObj, 'post_id'>('post_id', {
  attached: null,
  body: null,
  date_edited: null,
  date_posted: null,
  hasRead: null,
  last_edited_by: null,
  org_uid: null,
  post_type: null,
  posted_by: null,
  priority: null,
  public: null,
  read_by: null,
  state: null,
  subject: null,
})

export interface KnownOrg {
  org_uid: string
  org_name: string | null
  description: string | null
  approved: boolean
  deleted: boolean
  first_post_id: number | null
  followers: number
  image_hash: string | null
  isFollower: boolean
  locations: (PlaceLabel & { mloc_uid?: string; loc_uid?: string })[]
  members: OrgMember[]
  /** The features that are enabled for this organisation. */
  org_features: string[]
  org_teams: string[]
  org_teams_active_count: number | null
  org_teams_without_admin_count: number | null
  org_teams_deleted_count: number | null
  public: boolean
  posts: PostObj[]
  /** The range of posts that lists have loaded without a gap. Single older posts may be loaded, too. */
  _postRun: { oldest: number; newest: number } | null
  _loadState: LoadState
  pre_approve: boolean
  /** Mail domains, each with its at sign; as text, separated by commas. */
  approve_domains: string[] | string | null
  level: OrgLevel | null
  org_patients_count: number
  org_default_admin: string | null
  /** The teams that the default admin leads. */
  org_default_teams: { team_uid: string }[]
  unreadPosts: number
  /** People can join only with an invitation or a pre-approved mail domain. */
  invite_only?: boolean
  allow_direct_registration?: boolean
  sso_auto_join?: boolean
  sso_provider?: 'AZURE_ENTRA_ID' | 'OKTA' | null
  sso_metadata_uri?: string | null
  sso_urls?: Record<'login_url' | 'reply_url' | 'audience_uri' | 'relay_url' | 'provisioning_url', string>
  sso_base_url_overwrite?: string | null
  /** Whether a token exists; the token itself is requested separately. */
  sso_provisioning_token?: boolean | null
}

export const KnownOrgs = Upsertable<KnownOrg, 'org_uid'>('org_uid', {
  approved: true,
  deleted: false,
  description: null,
  first_post_id: null,
  followers: 0,
  image_hash: null,
  isFollower: false,
  locations: [],
  members: [],
  org_features: [],
  org_name: null,
  org_teams: [],
  org_teams_active_count: null,
  org_teams_without_admin_count: null,
  org_teams_deleted_count: null,
  public: true,
  posts: [],
  _postRun: null,
  _loadState: 'LOAD',
  pre_approve: false,
  approve_domains: null,
  level: null,
  org_patients_count: 0,
  org_default_admin: null,
  org_default_teams: [],
  unreadPosts: 0,
})

/** Whether a person of this level works at the organisation. Others see only public content. */
export const isColleague = ({ level }: { level?: OrgLevel | null }): boolean =>
  level === 'ADMIN' || level === 'MEMBER'

/** Gives the mail domains whose users may join, each with its "@", from a text or a list. */
export const approvedDomains = (listed: KnownOrg['approve_domains']): string[] =>
  [listed ?? []]
    .flat()
    .flatMap((part) => part.split(','))
    .map((domain) => domain.trim())
    .filter(Boolean)

/** Whether the address belongs to a mail domain that the organisation has approved. */
export const approvesAddress = ({ approve_domains }: KnownOrg, address?: string | null): boolean =>
  !!address && approvedDomains(approve_domains).includes(`@${address.split('@').at(-1)}`)

/** One page of the patients of an organisation. */
export interface PatientOrg {
  org_uid: string
  fetched: boolean
  patient_uids: string[]
  total: number
  offset: number
  limit: number
  filters: Record<string, unknown>
}

export const PatientOrgs = Upsertable<PatientOrg, 'org_uid'>('org_uid', {
  fetched: false,
  patient_uids: [],
  total: 0,
  offset: 0,
  limit: 5,
  filters: {},
})

export interface OrgPatient {
  patient_uid: string
  first_name: string | null
  last_name: string | null
  date_edited: number | null
  primary_carer: { user_uid?: string }
  shared_with_org?: boolean
}

export const OrgPatients = Upsertable<OrgPatient, 'patient_uid'>('patient_uid', {
  first_name: null,
  last_name: null,
  date_edited: null,
  primary_carer: {},
})
