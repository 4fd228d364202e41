import { computed, ref } from 'vue'
import type { CaseRecord } from '@/core/records/cases'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import type { MenuOption } from '@/shared/controls/menu-option'
import { useSubmit } from '@/shared/forms/submit'

/** The most teams and people that can have a case. */
const maxPicksUpperLimit = 6

/** Gives a case to further teams and people. */
export function useCaseSharing(caseObj: () => CaseRecord) {
  const root = useRoot<MainRoot>()
  const { submit } = useSubmit(undefined, { about: () => caseObj().subject, inParallel: true })
  const showTeamsUsersPicker = ref(false)

  /** Those who have it already. A case that is gone for all of them can be sent to them again. */
  const lockedTeams = computed(() =>
    caseObj()._loadState === 'NOT_FOUND' ? [] : caseObj().teams_with_access,
  )
  const lockedUsers = computed(() =>
    [...lockedTeams.value.map((uid) => root.knownTeam(uid).individual_uid), caseObj().user_uid].flatMap(
      (uid) => uid || [],
    ),
  )
  const maxTeamPicks = computed(() => Math.max(0, maxPicksUpperLimit - lockedTeams.value.length))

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

  return {
    showTeamsUsersPicker,
    maxTeamPicks,
    lockedTeams,
    lockedUsers,
    shareOption,
    openShareCase,
    shareCase,
  }
}
