import { computed, ref } from 'vue'
import type { CaseRecord } from '@/core/records/cases'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import type { MenuOption } from '@/shared/components/menu-option'
import { useSubmit } from '@/shared/composables/submit'

/** The most teams and people that can have a case. */
const maxPicksUpperLimit = 6

/** Gives a case to further teams and people. */
export function useCaseSharing(caseObj: () => CaseRecord) {
  const root = useRoot<MainRoot>()
  const { submit } = useSubmit()
  const showTeamsUsersPicker = ref(false)

  const maxTeamPicks = computed(() => Math.max(0, maxPicksUpperLimit - caseObj().teams_with_access.length))
  /** Those who have it already. */
  const lockedUsers = computed(() => {
    const { teams_with_access, user_uid } = caseObj()
    return [...teams_with_access.map((uid) => root.knownTeam(uid).individual_uid), user_uid].flatMap(
      (uid) => uid || [],
    )
  })

  function openShareCase() {
    if (maxTeamPicks.value) showTeamsUsersPicker.value = true
    else root.$toaster.warn(`Team Share limit (${maxPicksUpperLimit}) reached`, { duration: 1500 })
  }

  const shareOption = computed((): MenuOption => ({
    text: 'Share Case',
    icon: 'icon-launch',
    subtext: maxTeamPicks.value ? undefined : `limit (${maxPicksUpperLimit}) reached`,
    tap: openShareCase,
  }))

  async function shareCase(how: { submitted?: true }, team_uids: string[], user_uids: string[]) {
    showTeamsUsersPicker.value = false
    const { team_uid, case_id } = caseObj()
    if (how.submitted) await submit(() => root.teamShareCase(team_uid!, case_id!, team_uids, user_uids))
  }

  return { showTeamsUsersPicker, maxTeamPicks, lockedUsers, shareOption, openShareCase, shareCase }
}
