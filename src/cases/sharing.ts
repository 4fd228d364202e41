import { computed, shallowRef } from 'vue'
import type { CaseRecord } from '@/core/records/cases'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import type { MenuOption } from '@/shared/controls/menu-option'
import { useSubmit } from '@/shared/forms/submit'
import { sharingCase } from '@/threads/case-errands'

/** The most teams and people that can have a case. */
const maxPicksUpperLimit = 6

/** Gives a case to further teams and people. */
export function useCaseSharing(caseObj: () => CaseRecord) {
  const root = useRoot<MainRoot>()
  const { submit } = useSubmit(`share-case:${caseObj().group_uid}`, { about: () => caseObj().subject })
  /** The picker that is open. It stays until the case is shared. */
  const picker = shallowRef<symbol>()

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
    if (maxTeamPicks.value) picker.value = Symbol()
    else root.$toaster.warn(`Team Share limit (${maxPicksUpperLimit}) reached`, { duration: 1500 })
  }

  const shareOption = computed((): MenuOption => ({
    text: 'Share Case',
    icon: 'icon-launch',
    subtext: maxTeamPicks.value ? undefined : `limit (${maxPicksUpperLimit}) reached`,
    tap: openShareCase,
  }))

  /** Whoever has got the case meanwhile, perhaps by a try whose answer was lost, needs it no more. */
  async function share(team_uids: string[], user_uids: string[]): Promise<boolean> {
    const { team_uid, case_id, case_key, subject } = caseObj()
    const teams = team_uids.filter((uid) => !lockedTeams.value.includes(uid))
    const users = user_uids.filter((uid) => !lockedUsers.value.includes(uid))
    if (!teams.length && !users.length) return true
    const sharing = { case_key, subject, recipients: [...teams, ...users] }
    const send = () => root.teamShareCase(team_uid!, case_id!, teams, users)
    return !!(await submit(() => sharingCase.during(root, sharing, send)))
  }

  async function closePicker(how: { submitted?: true }, team_uids: string[], user_uids: string[]) {
    const mine = picker.value
    const isDone = !how.submitted || (await share(team_uids, user_uids))
    if (isDone && picker.value === mine) picker.value = undefined
  }

  return { picker, maxTeamPicks, lockedTeams, lockedUsers, shareOption, openShareCase, closePicker }
}
