import { computed } from 'vue'
import { isColleague } from '@/core/records/orgs'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'

/**
 * Tells which users and teams are outside the user's own organisations. Always false without `warnExternal`.
 */
export function useWarnExternal(props: { warnExternal?: boolean }) {
  const root = useRoot<MainRoot>()
  const ownOrgs = computed(() => new Set(root.myOrgs.filter(isColleague).map(({ org_uid }) => org_uid)))
  return {
    isExternalUser(uid: string) {
      const { first_name, org_uids, org_positions } = root.knownUser(uid)
      const uids = org_uids ?? org_positions?.map(({ org_uid }) => org_uid) ?? []
      return !!props.warnExternal && !!first_name && !uids.some((org_uid) => ownOrgs.value.has(org_uid))
    },
    isExternalTeam(uid: string) {
      const { name, org_uid } = root.knownTeam(uid)
      return !!props.warnExternal && !!name && !ownOrgs.value.has(org_uid ?? '')
    },
  }
}
