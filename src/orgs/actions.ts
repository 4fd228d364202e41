import type { KnownOrg } from '@/core/records/orgs'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { useOrgLeaving } from './leave'
import { acceptOrgMember, removeOrgMember } from './levels'

/** Gives the actions on the user's own membership in an organisation. The caller shows their errors. */
export function useOrgActions(orgObj: () => KnownOrg) {
  const root = useRoot<MainRoot>()
  const requestLeaveOrg = useOrgLeaving()
  const me = () => root.userObj.user_uid!

  return {
    joinOrg: () => root.orgRequestJoin(orgObj().org_uid),
    acceptMyPendingOrg: () => acceptOrgMember(root, orgObj(), me()),
    /** Declines an invitation, or withdraws the request to join. */
    declineMyPendingOrg: () => removeOrgMember(root, orgObj(), me()),
    leaveOrg: () => requestLeaveOrg(orgObj()),
    followOrg: () => root.orgFollow(orgObj().org_uid),
    unfollowOrg: () => root.orgUnfollow(orgObj().org_uid),
  }
}
