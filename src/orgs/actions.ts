import type { KnownOrg } from '@/core/records/orgs'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { requestLeaveOrg } from './leave'
import { acceptOrgMember, removeOrgMember } from './levels'

/** What the user does about their own place in an organisation. What the server refuses is shown. */
export function useOrgActions(orgObj: () => KnownOrg) {
  const root = useRoot<MainRoot>()
  const me = () => root.userObj.user_uid!

  return {
    joinOrg: async () => root.succeeded(await root.orgRequestJoin(orgObj().org_uid)),
    acceptMyPendingOrg: () => acceptOrgMember(root, orgObj(), me()),
    /** Also takes back the wish to join. */
    declineMyPendingOrg: () => removeOrgMember(root, orgObj(), me()),
    leaveOrg: () => requestLeaveOrg(root, orgObj()),
    followOrg: async () => root.succeeded(await root.orgFollow(orgObj().org_uid)),
    unfollowOrg: async () => root.succeeded(await root.orgUnfollow(orgObj().org_uid)),
  }
}
