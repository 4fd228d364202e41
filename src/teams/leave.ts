import type { KnownTeam } from '@/core/records/teams'
import { isInTeam } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { useSubmit } from '@/shared/forms/submit'
import { casesAnyClaimedEnhancePrompt } from '@/shared/dialogs/prompt'
import { checklist, guestTeamSteps, warning } from '@/shared/dialogs/prompt-markup'
import { useLeaving } from '@/shared/forms/leaving'
import { beginStay } from '@/shared/forms/stay'
import { refreshGuestCases } from './guest-cases'
import { adminsOf, belongingTo } from './membership'

const removeMe = (root: MainRoot, { team_uid }: KnownTeam) =>
  root.teamRemoveMember(team_uid, root.userObj.user_uid!)

/** Tells the only admin why they cannot leave. */
function explainStaying(root: MainRoot, team: KnownTeam, isAlone: boolean) {
  const hasGuests = isAlone && !!team.guest_case_counts.OPEN
  const [title, text] = hasGuests
    ? [
        'Unable to leave & delete',
        `This is a guest team and has active cases<br><strong>To delete the team</strong>${guestTeamSteps(team)}`,
      ]
    : [
        'Unable to leave',
        `<strong>To leave the team</strong>${checklist([
          { text: 'Make sure there is at least one other admin in the team' },
        ])}You may delete the team by leaving <br>if there are no other members or admins`,
      ]
  root.$prompt.ok(title, text, { subTextTag: null })
}

/** Asks the last member to confirm that leaving deletes the team. */
function askToDelete(root: MainRoot, team: KnownTeam) {
  root.globalModals.deleteEntityModalData = {
    title: 'Leave and delete Team?',
    desc: `${warning('Leaving will delete the team.')}<br>To keep the team add another admin.`,
    validate: { expected: team.name ?? '', label: 'Enter team name to delete' },
    async deleteFn() {
      if (belongingTo(team).length > 1) {
        root.$toaster.error('Somebody else belongs to the team by now')
        return false
      }
      const stay = beginStay(root)
      // An earlier attempt may have succeeded although its answer was lost.
      if (isInTeam(team.myLevel) && !root.succeeded(await stay.step(removeMe(root, team)))) return false
      root.$toaster.success('Team Deleted', { keepAlive: true })
      if (stay.isHere()) void root.$router.replace(`/teams/${team.team_uid}`)
      return true
    },
  }
}

/** Lets the user leave a team, or become inactive in it. */
export function useTeamLeaving() {
  const root = useRoot<MainRoot>()
  const { submit } = useSubmit('claimed-cases')
  const { submit: stop } = useSubmit(undefined, { ofPage: true, inParallel: true })
  const leave = useLeaving({
    list: '/teams',
    refresh: () => root.getMyTeams(),
    isIn: (uid) => isInTeam(root.knownTeam(uid).myLevel),
  })

  /** Asks the server, because not all cases may be loaded. Gives undefined if that fails. */
  async function hasClaimedCases({ team_uid, cases }: KnownTeam) {
    const me = root.userObj.user_uid
    if (cases.some(({ state, claimed_by }) => state !== 'CLOSED' && claimed_by === me)) return true
    const filters = { state: ['OPEN' as const], claimedByUser: true }
    const reply = await submit(() => root.getCaseObjs({ team_uid, filters, paging: { limit: 1, offset: 0 } }))
    return reply && !!reply.data?.length
  }

  /** Asks the user to confirm, and to tick that they understand if they would lose claimed cases. */
  async function isSure(team: KnownTeam, title: string, text: string, destructive = false) {
    const isLosingCases = await hasClaimedCases(team)
    if (isLosingCases === undefined) return false
    const { myLevel } = team
    const options = {
      destructive,
      while: () => team.myLevel === myLevel,
      outdated: 'Your membership has changed meanwhile',
    }
    if (!isLosingCases) return root.$prompt.yesNo(title, text, options).answer
    const loss = warning('Your claimed cases will be abandoned<br>and made available to other team members')
    const prompt = root.$prompt.yesNo(title, `${text}<br>${loss}`, {
      ...options,
      afterButtonText: warning('<label><input type="checkbox"> I understand</label>'),
    })
    casesAnyClaimedEnhancePrompt(prompt)
    return prompt.answer
  }

  async function requestSetInactive(team: KnownTeam) {
    const { myLevel, members, team_uid } = team
    if (myLevel === 'ADMIN' && members.filter(({ level }) => level === 'ADMIN').length === 1)
      return root.$prompt.ok(
        'Please add another Admin',
        '<strong>Unable to set yourself to Inactive</strong><br>You need to make sure there is at least one other Admin to be able to set yourself to Inactive.',
      )
    const text = 'Are you sure you want to set <br>your status to <strong>Inactive</strong> on this team?'
    if (
      (await isSure(team, 'Set Inactive?', text)) &&
      (await stop(() => root.teamSetActive(team_uid, false)))
    )
      void root.$router.replace(`/teams/${team_uid}`)
  }

  /** Asks the user to confirm that they want to leave. Gives whether they have left. */
  async function requestLeaveTeam(team: KnownTeam): Promise<boolean> {
    if (team.myLevel?.startsWith('ADMIN') && adminsOf(team).length === 1) {
      const isAlone = belongingTo(team).length === 1
      if (isAlone && !(await submit((step) => refreshGuestCases(root, team.team_uid, step)))) return false
      if (isAlone && team.guest_case_counts.OPEN === 0) askToDelete(root, team)
      else explainStaying(root, team, isAlone)
      return false
    }
    const text =
      'Are you sure you want to leave?<br><strong>You will no longer have access to this team</strong>'
    return (await isSure(team, 'Leave Team?', text, true)) && leave(team.team_uid, () => removeMe(root, team))
  }

  return { requestSetInactive, requestLeaveTeam }
}
