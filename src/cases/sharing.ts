import { computed, shallowRef } from 'vue'
import { once } from '@/core/once'
import type { Envelope } from '@/core/protocol'
import type { CaseRecord } from '@/core/records/cases'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import type { MenuOption } from '@/shared/controls/menu-option'
import { useSubmit } from '@/shared/forms/submit'

/** The maximum number of teams and people that can have a case. */
const maxPicksUpperLimit = 6

interface Sharing {
  case_key: string
  subject: string | null
  recipients: string[]
}

export const sharingCase = once<Sharing, null, true>({
  kind: 'case-share',
  mark: () => null,
  async find(root, { case_key, recipients }) {
    const lost = { error: 'The case could not be loaded.' }
    if (!(await root.getKnownCase(case_key))) return lost
    const teams = root.knownCase(case_key).teams_with_access
    if (!(await root.getKnownTeams(teams))) return lost
    const people = teams.map((uid) => root.knownTeam(uid).individual_uid)
    return { made: recipients.every((uid) => teams.includes(uid) || people.includes(uid)) || undefined }
  },
  missing: (_, { subject }, made) =>
    made ? undefined : `The case <b>${processHtmlTags(subject ?? '')}</b> was not shared.`,
})

/** Shares a case with further teams and people. */
export function useCaseSharing(caseObj: () => CaseRecord) {
  const root = useRoot<MainRoot>()
  const { submit } = useSubmit(`share-case:${caseObj().group_uid}`, { about: () => caseObj().subject })
  /** Identifies the open picker, which stays open until the case is shared. */
  const picker = shallowRef<symbol>()

  /**
   * The teams that already have the case. If it is gone for all of them, it can be shared with them again.
   */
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

  async function share(team_uids: string[], user_uids: string[]): Promise<boolean> {
    const { team_uid, case_id, case_key, subject } = caseObj()
    const sharing = { case_key, subject, recipients: [...team_uids, ...user_uids] }
    const send = async (made?: true): Promise<Envelope> =>
      made ? {} : root.teamShareCase(team_uid!, case_id!, team_uids, user_uids)
    return !!(await submit(() => sharingCase.send(root, sharing, send)))
  }

  async function closePicker(how: { submitted?: true }, team_uids: string[], user_uids: string[]) {
    const mine = picker.value
    const isDone = !how.submitted || (await share(team_uids, user_uids))
    if (isDone && picker.value === mine) picker.value = undefined
  }

  return { picker, maxTeamPicks, lockedTeams, lockedUsers, shareOption, openShareCase, closePicker }
}
