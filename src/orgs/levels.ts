import type { Envelope } from '@/core/protocol'
import type { OrgLevelChange } from '@/core/protocol/orgs'
import type { KnownOrg, OrgLevel } from '@/core/records/orgs'
import { takePush } from '@/core/pushed'
import type { MainRoot } from '@/core/root'
import { beginStay } from '@/shared/forms/stay'

/** Updates the member when the request has succeeded, without waiting for the server's push. */
async function settle(
  root: MainRoot,
  org: KnownOrg,
  user_uid: string,
  level: OrgLevel,
  request: Promise<Envelope>,
): Promise<Envelope> {
  const levelNow = () => org.members.find((member) => member.user_uid === user_uid)?.level
  const before = levelNow()
  const reply = await beginStay(root).step(request)
  // Keeps the level if a push has changed it meanwhile.
  if (reply.error || levelNow() !== before) return reply
  const { org_uid, isFollower } = org
  const members = org.members
    .map((member) => (member.user_uid === user_uid ? { ...member, level } : member))
    .filter((member) => member.user_uid !== user_uid || level !== 'REMOVED')
  takePush(root, 'org-push', { org_uid, isFollower, members })
  return reply
}

/** Accepts a request to join, or the user's own invitation. */
export const acceptOrgMember = (root: MainRoot, org: KnownOrg, user_uid: string) =>
  settle(root, org, user_uid, 'MEMBER', root.orgRequestJoinAccept(org.org_uid, user_uid))

/** Removes a member, an invitation or a request to join. */
export const removeOrgMember = (
  root: MainRoot,
  org: KnownOrg,
  user_uid: string,
  opts?: OrgLevelChange['opts'],
) => settle(root, org, user_uid, 'REMOVED', root.orgRemoveMember(org.org_uid, user_uid, opts))

export const changeOrgRole = (root: MainRoot, org: KnownOrg, user_uid: string, level: OrgLevel) =>
  settle(
    root,
    org,
    user_uid,
    level,
    root.orgChangeLevel({ org_uids: [org.org_uid], user_uids: [user_uid], level }),
  )
