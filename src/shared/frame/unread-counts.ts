/*
 * Derives the badge numbers of the navigation as computed values, so that they follow the lists on
 * the root without being counted by hand. The counts and one watcher are set up through perRoot,
 * and components reach them with the root that useRoot gives.
 */
import type { ComputedRef } from 'vue'
import { computed } from 'vue'
import { perRoot } from '@/core/per-root'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'

/** The numbers on the badges of the navigation. */
export type UnreadCounts = Record<
  | 'unreadMsgCount'
  | 'unreadPatientCount'
  | 'unreadCasesCount'
  | 'unreadTeamsCount'
  | 'unreadOrgsCount'
  | 'mobileMoreLinkCount',
  ComputedRef<number>
>

const countsOf = perRoot((base): UnreadCounts => {
  const root = base as MainRoot
  const unreadCasesCount = computed(() => {
    const { all, incomingSendToMe } = root.unreads.cases
    return all.length + root.unreadIncomingCasesCount + incomingSendToMe.length
  })
  // The server may create the user's individual team with the first case that a colleague sends to the user.
  root.$watch(
    () => unreadCasesCount.value,
    (count: number, before: number) => {
      // Acts only when the count leaves zero: a change from 0 to 2 passes, one from 2 to 3 does
      // not. A user who already has an individual team needs no new copy.
      if (count && !before && !root.userObj.individual_team_uid) void root.syncUserObj()
    },
  )
  // A team counts once, however much is unread in it, and a pending invitation counts even when
  // nothing is. Individual teams are left out.
  return {
    unreadMsgCount: computed(() => root.unreads.groups.all.length),
    unreadPatientCount: computed(() => root.unreads.patients.total.length),
    unreadCasesCount,
    unreadTeamsCount: computed(
      () =>
        root.myTeams.filter(
          (team) =>
            !team.individual_uid && (team.myLevel === 'PENDING_INVITE' || root.getBinaryUnreadTeam(team)),
        ).length,
    ),
    unreadOrgsCount: computed(() => root.myOrgs.filter((org) => root.getBinaryUnreadOrg(org)).length),
    mobileMoreLinkCount: computed(() => root.notificationCenter.length),
  }
})

export const useUnreadCounts = (): UnreadCounts => countsOf(useRoot())
