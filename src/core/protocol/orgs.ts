import type { KnownOrg, OrgLevel, OrgPatient, PostObj } from '../records/orgs'
import type { Request } from './envelope'

/** An organisation as the server sends it; its posts come separately. */
export type OrgRecord = Partial<Omit<KnownOrg, 'posts'>> & { org_uid: string }
export type PostRecord = Partial<PostObj> & { post_id: number; org_uid: string }

interface OneOrg {
  org_uid: string
}

interface OnePost extends OneOrg {
  post_id: number
}

/** The fields of an organisation in the settings form. */
export type OrgForm = Partial<Omit<KnownOrg, 'org_uid'>> & { agree?: boolean | null }

export type PostForm = Partial<
  Pick<PostObj, 'subject' | 'priority' | 'public' | 'post_type' | 'attached'>
> & { content: string }

export interface OrgPatientsQuery {
  offset?: number
  limit?: number
  filters?: { name?: string }
}

export interface OrgTeamsQuery {
  filters?: { state?: 'ACTIVE' | 'DELETED' | 'NO_ADMIN'; searchString?: string }
  sort?: { by: string; order: string }
  paging?: { limit: number; offset: number }
}

export interface OrgLevelChange {
  org_uids: string[]
  /** Without any, the change applies to the sender. */
  user_uids?: string[]
  level: OrgLevel
  opts?: { removeFromOrgTeams?: boolean }
  /** Where the request came from, for example "registration". */
  context?: string
}

export interface OrgPostsQuery {
  org_uid?: string
  /** One post. */
  postId?: number
  beforePostId?: number
  limit?: number
}

/** One line of the report about an organisation's members. */
export interface MemberMetrics {
  name: string
  first_name: string
  last_name: string
  last_login?: string | number | null
  week_active: string | number | boolean
  month_active: string | number | boolean
  deactivated: boolean
  teams: string | string[]
}

export interface OrgRequests {
  'my-orgs': Request<void, OrgRecord[]>
  /** One uid is answered with one organisation, a list with a list. */
  'org-get': Request<{ org_uid: string | string[] }, OrgRecord | OrgRecord[]>
  /** Newest first; without an organisation, the newest posts of each of the user's organisations. */
  'org-posts': Request<OrgPostsQuery, PostRecord[]>
  'org-teams': Request<OneOrg & { params?: OrgTeamsQuery }, { team_uids: string[]; count: number }>
  'suggested-orgs': Request<object | undefined, string[]>
  'org-patients': Request<
    OneOrg & { opts: OrgPatientsQuery },
    (Partial<OrgPatient> & { patient_uid: string })[]
  >

  'org-create': Request<OrgForm, unknown, OneOrg>
  'org-update': Request<OrgForm & OneOrg>
  'org-save-image': Request<OneOrg & { imageURI: string }>
  'org-follow': Request<OneOrg & { follow: boolean }>
  'org-change-level': Request<OrgLevelChange>
  'org-update-member-position': Request<
    OneOrg & { user_uid: string; org_position?: string | null; org_position_primary?: boolean | null }
  >
  'org-remove-team': Request<OneOrg & { team_uid: string; remove_members: boolean }>
  'org-reactivate-team': Request<OneOrg & { team_uid: string }>
  'org-member-metrics': Request<OneOrg, MemberMetrics[]>

  'org-add-post': Request<OneOrg & { postObj: PostForm }>
  'org-edit-post': Request<OnePost & { postObj: PostForm }, PostRecord>
  'org-delete-post': Request<OnePost, { post_id: number }>
  'org-mark-post-read': Request<OnePost>
  'org-like-post': Request<OnePost>
  'org-unlike-post': Request<OnePost>

  'org-get-sso-metadata-xml': Request<OneOrg, string>
  'org-get-ad-provisioning-token': Request<OneOrg, unknown, { sso_provisioning_token: string }>
  'org-generate-provisioning-token': Request<OneOrg, unknown, { token: string }>
}

export interface OrgPushes {
  'org-push': OrgRecord | OrgRecord[]
  /** The fields that changed in the user's relation to an organisation. */
  'org-user-context-push': OrgRecord
  'org-post-push': PostRecord | PostRecord[]
  /** The fields that changed in the user's relation to a post. */
  'org-post-user-context-push': PostRecord
}
