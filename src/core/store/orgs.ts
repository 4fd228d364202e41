import { markRaw } from 'vue'
import { command } from '../command'
import { httpApi } from '../http'
import { LookUp } from '../look-up'
import { perUser } from '../per-root'
import { loadOnConnection } from '../persevere'
import type { DataOf, Envelope, PushHandlers, ReplyOf } from '../protocol'
import type { OrgForm, OrgLevelChange, OrgPushes, OrgRecord, OrgTeamsQuery } from '../protocol/orgs'
import type { KnownOrg } from '../records/orgs'
import { approvesAddress, isColleague, KnownOrgs, PostObjs } from '../records/orgs'
import { refuseWithout } from '../refusal'
import { askFor } from '../pushed'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'
import type { OrgPatientsStore } from './org-patients'
import type { OrgPostsStore } from './org-posts'

type MembershipPushes = Pick<OrgPushes, 'org-push' | 'org-user-context-push'>
type OneOrMore = string | string[]

interface LevelChange extends Omit<OrgLevelChange, 'org_uids' | 'user_uids'> {
  org_uids: OneOrMore
  /** Without user uids, the user's own level changes. */
  user_uids?: OneOrMore
  user_uid?: string
}

interface OrgRecordsStore extends PushHandlers<MembershipPushes> {
  knownOrgStore: KnownOrg[]
  /** The organisation that the route guard waits for. */
  preloadOrgObj: KnownOrg | null

  /** The organisations that the user belongs to or follows. */
  myOrgs: KnownOrg[]
  /** The user's organisation, if there is exactly one. */
  singleOrg: KnownOrg | null
  myOrgPositions: {
    org_uid: string
    org_name: string | null
    org_position: string
    org_position_primary: boolean | null
  }[]
  /** The user's mail domain is pre-approved by an organisation that the user belongs to. */
  hasOrgWithEmailDomain: boolean

  /** Adds what the client derives: the user's level and the load state. */
  orgMutate(org: OrgRecord): OrgRecord
  /** The record at once; its fields fill in when the server answers. `force` asks in any case. */
  knownOrg(org_uid: string, force?: boolean): KnownOrg
  getKnownOrgs(uids: string[]): Promise<boolean>
  getMyOrgs(): Promise<Envelope>
  getOrgTeams(org_uid: string, params?: OrgTeamsQuery): Promise<ReplyOf<'org-teams'>>
  suggestedOrgs(payload?: object): Promise<KnownOrg[]>
  getOrgSSODetails(org_uid: string): Promise<Envelope>

  orgCreate(form: OrgForm): Promise<ReplyOf<'org-create'>>
  orgUpdate(form: DataOf<'org-update'>): Promise<Envelope>
  /** Loads the organisation without storing it. */
  orgGet(org_uid: string): Promise<Envelope<OrgRecord>>
  orgFollow(org_uid: string): Promise<Envelope>
  orgUnfollow(org_uid: string): Promise<Envelope>
  orgSaveImage(image: DataOf<'org-save-image'>): Promise<Envelope>
  orgGetZoziMeta(org_uid: string): Promise<ReplyOf<'org-get-sso-metadata-xml'>>
  orgGetADToken(org_uid: string): Promise<ReplyOf<'org-get-ad-provisioning-token'>>
  orgGenerateProvisioningToken(org_uid: string): Promise<ReplyOf<'org-generate-provisioning-token'>>
  orgRemoveTeam(org_uid: string, team_uid: string, remove_members?: boolean): Promise<Envelope>
  orgReactivateTeam(org_uid: string, team_uid: string): Promise<Envelope>
  orgUpdateMemberPosition(
    org_uid: string,
    user_uid: string,
    org_position?: string | null,
    org_position_primary?: boolean | null,
  ): Promise<Envelope>
  orgMemberMetrics(org_uid: string): Promise<ReplyOf<'org-member-metrics'>>

  /** This and the five below give "Missing parameter" and send nothing if a uid is missing. */
  orgChangeLevel(change: LevelChange): Promise<Envelope>
  orgRemoveMember(org_uids: OneOrMore, user_uids: OneOrMore, opts?: OrgLevelChange['opts']): Promise<Envelope>
  orgRequestJoin(org_uids: OneOrMore, context?: string): Promise<Envelope>
  orgRequestJoinAccept(org_uids: OneOrMore, user_uid: string): Promise<Envelope>
  orgSendInvite(org_uids: OneOrMore, user_uids: OneOrMore): Promise<Envelope>
  orgAcceptInvite(org_uids: OneOrMore): Promise<Envelope>
}

/** Organisations with their members, news, teams and patients. */
export interface OrgsStore extends OrgRecordsStore, OrgPostsStore, OrgPatientsStore {}

const ownMember = (root: Root, members: KnownOrg['members']) =>
  members.find((member) => member.user_uid === root.userObj.user_uid)

/** Counts the unread posts; those from before the user joined do not count. */
export function countUnreadPosts(root: Root, org: KnownOrg) {
  const me = ownMember(root, org.members)
  const since = me?.date_joined ?? 0
  const unread = org.posts.filter(
    (post) => post.state !== 'REMOVED' && !post.hasRead && (post.date_posted ?? 0) >= since,
  )
  org.unreadPosts = me || org.isFollower ? unread.length : 0
}

/** Removes internal posts when the user has joined or left, because only members see all of them. */
function keepPublicPosts(org: KnownOrg) {
  for (const post of [...org.posts]) if (!post.public) PostObjs(org.posts).remove(post.post_id)
  org._postRun = null
}

function storeOrgs(root: Root, orgs: OrgRecord[]) {
  const records = KnownOrgs(root.knownOrgStore)
  const known = orgs
    .flatMap(({ org_uid }) => records.get(org_uid) ?? [])
    .filter(({ _loadState }) => _loadState === 'OK')
  const own = known.filter(isColleague)
  const stored = records.upsert(
    orgs.map((org) => root.orgMutate(org)),
    'COMPARE',
  )
  for (const org of known) if (isColleague(org) !== own.includes(org)) keepPublicPosts(org)
  for (const org of stored) countUnreadPosts(root, org)
}

const lookUp = perUser(
  (root) =>
    new LookUp(root, async (uids) => {
      const { reply, store, partly } = await askFor(root, 'org', () =>
        root.wsApi('org-get', { org_uid: uids }),
      )
      if (!reply.data) return uids
      await store((orgs) => storeOrgs(root, orgs))
      const again = new Set(partly(uids))
      void root.getKnownOrgs([...again])
      for (const uid of uids) {
        const org = KnownOrgs(root.knownOrgStore).get(uid)
        if (org?._loadState === 'LOAD' && !again.has(uid)) org._loadState = 'NOT_FOUND'
      }
      return []
    }),
)

export const _orgs = rootMixin<OrgRecordsStore>()({
  ofUser: () => ({ preloadOrgObj: null, knownOrgStore: [] }),

  computed: {
    myOrgs() {
      return this.knownOrgStore.filter(
        (org) => !org.deleted && org.org_uid && (org.isFollower || ownMember(this, org.members)),
      )
    },
    singleOrg() {
      const [only, ...others] = this.myOrgs.filter((org) => org.level !== 'REMOVED')
      return only && !others.length ? only : null
    },
    myOrgPositions() {
      return this.myOrgs.flatMap(({ org_uid, org_name, members }) => {
        const { level, org_position, org_position_primary = null } = ownMember(this, members) ?? {}
        if (!org_position || !isColleague({ level })) return []
        return [{ org_uid, org_name, org_position, org_position_primary }]
      })
    },
    hasOrgWithEmailDomain() {
      return this.myOrgs.some(
        (org) =>
          org.level &&
          org.level !== 'REMOVED' &&
          org.level !== 'FOLLOWER' &&
          approvesAddress(org, this.userObj.email),
      )
    },
  },

  created() {
    this.when(this, 'connected', () => {
      lookUp(this).retry((uid) => KnownOrgs(this.knownOrgStore).get(uid)?._loadState !== 'OK')
    })
    if (this.config.isGuestApp) return
    loadOnConnection(this, async () => {
      const reply = await this.getMyOrgs()
      return reply.error ? reply : this.getOrgPosts()
    })
  },

  methods: {
    orgMutate(org) {
      if (org.members) {
        // Not reactive, because there may be thousands of members. The list is only replaced as a whole.
        org.members = markRaw(org.members)
        org.level = ownMember(this, org.members)?.level ?? null
      }
      if ((!org.level || org.level === 'REMOVED') && org.isFollower) org.level = 'FOLLOWER'
      if (org.org_name) org._loadState = 'OK'
      if (org.deleted) org._loadState = 'NOT_FOUND'
      return org
    },

    knownOrg(org_uid, force) {
      const org = KnownOrgs(this.knownOrgStore).get(org_uid, true)
      if (force) void this.getKnownOrgs([org_uid])
      else lookUp(this).want(org_uid, org._loadState !== 'LOAD')
      return org
    },

    getKnownOrgs(uids) {
      return lookUp(this).load(uids)
    },

    async getMyOrgs() {
      const { reply, store, partly } = await askFor(this, 'org', () => this.wsApi('my-orgs'))
      const { data } = reply
      if (!data) return reply
      const mine = new Set(data.map((org) => org.org_uid))
      const left = this.myOrgs.map((org) => org.org_uid).filter((uid) => !mine.has(uid))
      await store((orgs) => storeOrgs(this, orgs))
      this.wsCompleted('my-orgs')
      // The user may have been removed from these while the connection was lost.
      await this.getKnownOrgs(left)
      return partly().length ? this.getMyOrgs() : reply
    },

    getOrgTeams: command('org-teams', 'org_uid', 'params'),

    async suggestedOrgs(payload) {
      const { data } = await this.wsApi('suggested-orgs', payload)
      return (data ?? []).map((uid) => this.knownOrg(uid))
    },

    getOrgSSODetails(org_uid) {
      return httpApi(`${this.config.apiHost}/api/org-sso-details/${encodeURIComponent(org_uid)}`)
    },

    orgCreate: command('org-create'),
    orgUpdate: command('org-update'),

    async orgGet(org_uid) {
      const { data, ...reply } = await this.wsApi('org-get', { org_uid })
      return { ...reply, data: Array.isArray(data) ? data[0] : data }
    },

    orgFollow(org_uid) {
      return this.wsApi('org-follow', { org_uid, follow: true })
    },

    orgUnfollow(org_uid) {
      return this.wsApi('org-follow', { org_uid, follow: false })
    },

    orgSaveImage: command('org-save-image'),
    orgGetZoziMeta: command('org-get-sso-metadata-xml', 'org_uid'),
    orgGetADToken: command('org-get-ad-provisioning-token', 'org_uid'),
    orgGenerateProvisioningToken: command('org-generate-provisioning-token', 'org_uid'),

    orgRemoveTeam(org_uid, team_uid, remove_members = false) {
      return this.wsApi('org-remove-team', { org_uid, team_uid, remove_members })
    },

    orgReactivateTeam: command('org-reactivate-team', 'org_uid', 'team_uid'),
    orgUpdateMemberPosition: command(
      'org-update-member-position',
      'org_uid',
      'user_uid',
      'org_position',
      'org_position_primary',
    ),
    orgMemberMetrics: command('org-member-metrics', 'org_uid'),

    async orgChangeLevel({ org_uids, user_uids, user_uid, ...change }) {
      const users = user_uids || user_uid ? [user_uids ?? [], user_uid ?? []].flat(2) : undefined
      const payload = { org_uids: [org_uids].flat(), user_uids: users, ...change }
      return refuseWithout(org_uids) ?? this.wsApi('org-change-level', payload)
    },

    async orgRemoveMember(org_uids, user_uids, opts) {
      return refuseWithout(user_uids) ?? this.orgChangeLevel({ org_uids, user_uids, level: 'REMOVED', opts })
    },

    orgRequestJoin(org_uids, context) {
      return this.orgChangeLevel({ org_uids, level: 'PENDING_REQUEST', context })
    },

    async orgRequestJoinAccept(org_uids, user_uid) {
      return (
        refuseWithout(user_uid) ?? this.orgChangeLevel({ org_uids, user_uids: [user_uid], level: 'MEMBER' })
      )
    },

    async orgSendInvite(org_uids, user_uids) {
      return refuseWithout(user_uids) ?? this.orgChangeLevel({ org_uids, user_uids, level: 'PENDING_INVITE' })
    },

    orgAcceptInvite(org_uids) {
      return this.orgChangeLevel({ org_uids, level: 'MEMBER' })
    },

    'on-org-push'(orgs) {
      storeOrgs(this, [orgs].flat())
    },

    'on-org-user-context-push'(changes) {
      const { level, isFollower, members } = KnownOrgs(this.knownOrgStore).get(changes.org_uid, true)
      // A push may say more about the user than the stored members do.
      const known = level === 'FOLLOWER' ? (ownMember(this, members)?.level ?? null) : level
      storeOrgs(this, [{ level: known, isFollower, ...changes }])
    },
  },
})
