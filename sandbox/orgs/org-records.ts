/*
 * Holds the state of the sandbox's organisations and the rules for who counts as a member, who may
 * see what and who is told of a change. The stored records are the same for all users, and orgFor
 * and postFor turn them into the view of one user just before they are answered or pushed. The
 * pushes go through orgPeople, so each recipient gets a view of their own. The predicates build on
 * memberOf, which skips removed people, so a change there reaches the admin check, visibility and
 * profile positions alike.
 */
import type { Envelope } from '../../src/core/protocol'
import type { OrgRecord, PostRecord } from '../../src/core/protocol/orgs'
import type { KnownOrg, OrgMember, PostObj } from '../../src/core/records/orgs'
import type { KnownTeam } from '../../src/core/records/teams'
import { changePerson } from '../account/people'
import type { Asker, World } from '../world'

/**
 * The two omitted fields depend on who is looking, so they are not stored. postFor works them out
 * from the set of readers.
 */
export interface SandboxPost extends Omit<PostObj, 'hasRead' | 'read_by'> {
  org_uid: string
  date_posted: number
  likes: string[]
  readers: Set<string>
}

/**
 * Members and followers are independent lists: somebody may follow without being a member, and a
 * member need not follow.
 */
export interface SandboxOrg {
  org_uid: string
  record: Partial<KnownOrg>
  /**
   * Entries with the level REMOVED may stay in this list, so test membership with memberOf and not
   * by the presence of an entry.
   */
  members: OrgMember[]
  followers: Set<string>
  /** Oldest first. */
  posts: SandboxPost[]
  /**
   * Undefined until an admin generates a token. orgFor tells only whether there is one, because
   * its result goes to ordinary members and followers too.
   */
  provisioningToken?: string
}

/**
 * Pending requests and invitations are found as well, so a result does not yet mean that the
 * person has joined. Use isColleague for that.
 */
export const memberOf = (org: SandboxOrg, uid: string) =>
  org.members.find((member) => member.user_uid === uid && member.level !== 'REMOVED')

/**
 * Pending levels give false. A person without an entry falls back to the empty string, which is
 * not in the list either.
 */
export const isColleague = (org: SandboxOrg, uid: string) =>
  ['ADMIN', 'MEMBER'].includes(memberOf(org, uid)?.level ?? '')

/** Gives the members and admins. */
export const colleaguesIn = (org: SandboxOrg): string[] =>
  org.members.map(({ user_uid }) => user_uid).filter((uid) => isColleague(org, uid))

export const notApproved = { error: 'This organisation is waiting for approval' }

/** Whether the user can find the organisation. A private one is visible to its members only. */
export const mayFindOrg = (org: SandboxOrg, uid: string) =>
  !org.record.deleted && (!!org.record.public || !!memberOf(org, uid))

export const isAdmin = (org: SandboxOrg, uid: string) => memberOf(org, uid)?.level === 'ADMIN'

/**
 * Deleted teams are included, because orgFor counts them and admins can list and reactivate them.
 * Callers that want active teams must filter.
 */
export const orgTeams = (world: World, org_uid: string): KnownTeam[] =>
  [...world.teams.values()].filter((team) => team.org_uid === org_uid)

/**
 * Compares only the start of the level, so a longer level that begins with ADMIN counts as an
 * admin too. A team without members has no admin, while a deleted team is never reported.
 */
export const hasNoAdmin = (team: KnownTeam) =>
  !team.deleted && !team.members.some((member) => member.level.startsWith('ADMIN'))

/**
 * Includes patients whose card belongs to the organisation but is not shared with it. Callers must
 * narrow the result before they show it to a user.
 */
export const orgPatients = (world: World, org_uid: string) =>
  [...world.patients.values()].filter(({ card }) => card.org_uid === org_uid)

const sharedPatients = (world: World, org_uid: string) =>
  orgPatients(world, org_uid).filter(({ card }) => card.org_available)

const gateway = 'https://sso.zozi.example'

/** Gives the addresses that an identity provider needs to connect the organisation. */
const ssoUrls = (org_uid: string) => ({
  login_url: `${gateway}/login/${org_uid}`,
  reply_url: `${gateway}/saml2/${org_uid}`,
  audience_uri: `zozi:${org_uid}`,
  relay_url: org_uid,
  provisioning_url: `${gateway}/scim/v2/${org_uid}`,
})

/** Gives the organisation as this user sees it, without its posts. */
export function orgFor(world: World, org: SandboxOrg, uid: string): OrgRecord {
  // The deleted teams are needed for the counts: with 5 teams of which 2 are deleted, the result
  // has 3 active and 2 deleted, and only the 3 are listed in org_teams.
  const teams = orgTeams(world, org.org_uid)
  const active = teams.filter((team) => !team.deleted)
  // The stored record is spread first so that the computed fields win over fields of the same
  // name. As posts are kept oldest first, first_post_id is the oldest post without a state, or
  // null if there is none.
  return {
    ...org.record,
    org_uid: org.org_uid,
    members: org.members,
    followers: org.followers.size,
    isFollower: org.followers.has(uid),
    first_post_id: org.posts.find((post) => !post.state)?.post_id ?? null,
    org_teams: active.map((team) => team.team_uid),
    org_teams_active_count: active.length,
    org_teams_deleted_count: teams.length - active.length,
    org_teams_without_admin_count: active.filter(hasNoAdmin).length,
    org_patients_count: sharedPatients(world, org.org_uid).length,
    sso_provisioning_token: !!org.provisioningToken,
    ...(org.record.org_features?.includes('SINGLE_SIGN_ON') && { sso_urls: ssoUrls(org.org_uid) }),
  }
}

/**
 * Takes the set of readers out of the post, since a Set would turn into an empty object in JSON.
 * With three readers the result says read_by 3, and hasRead is true for those three only.
 */
export function postFor({ readers, ...post }: SandboxPost, uid: string): PostRecord {
  return { ...post, hasRead: readers.has(uid), read_by: readers.size }
}

/**
 * Followers and people with a pending level get public posts only.
 */
export const mayRead = (org: SandboxOrg, post: SandboxPost, uid: string) =>
  post.public || isColleague(org, uid)

/** Gives everybody who has the organisation in a list. */
export const orgPeople = (org: SandboxOrg) =>
  new Set([...org.members.map((member) => member.user_uid), ...org.followers])

/** Pushes the organisation to its members and followers. */
export function pushOrg(world: World, org_uid: string | null): void {
  // A null or unknown uid ends the call quietly, so callers can pass the organisation of a record
  // that may have none.
  const org = org_uid && world.orgs.get(org_uid)
  if (!org) return
  // Each person needs a push of their own because isFollower differs. Entries with the level
  // REMOVED are still in orgPeople, so those people get the new state too.
  for (const uid of orgPeople(org)) world.push([uid], 'org-push', orgFor(world, org, uid))
}

export function pushPost(world: World, org: SandboxOrg, post: SandboxPost): void {
  // Unlike the organisation itself, a post is filtered for each recipient, so a follower from
  // outside hears nothing of an internal post.
  for (const uid of orgPeople(org))
    if (mayRead(org, post, uid)) world.push([uid], 'org-post-push', postFor(post, uid))
}

/** Updates the positions on a user's profile from the memberships. */
export function showPositions(world: World, uid: string): void {
  // Goes through all organisations, not just the changed one, because the profile field is
  // replaced as a whole.
  const org_positions = [...world.orgs.values()].flatMap((org) => {
    const member = memberOf(org, uid)
    // A pending member's position does not appear on the profile, even if the membership already
    // holds one.
    if (!member?.org_position || !isColleague(org, uid)) return []
    const { level, org_position, org_position_primary } = member
    return [{ org_uid: org.org_uid, level, org_position, org_position_primary: !!org_position_primary }]
  })
  changePerson(world, uid, { org_positions })
}

/** Wraps a handler so that it refuses users who are not admins of the organisation. */
export const byAdmin =
  <P extends { org_uid: string }, R extends object>(
    world: World,
    act: (org: SandboxOrg, payload: P, me: Asker) => R | void,
  ) =>
  (payload: P, me: Asker): R | Envelope<never> => {
    const org = world.orgs.get(payload.org_uid)
    // An unknown organisation gets the same answer as a missing right, so the wrapped handler can
    // rely on an existing organisation and an admin.
    if (!org || !isAdmin(org, me.uid)) return { error: 'Only admins can do this' }
    // A handler that returns nothing has succeeded, and the empty object is its answer. Handlers
    // need to return only data or an error.
    return act(org, payload, me) ?? {}
  }
