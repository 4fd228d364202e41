import type { KnownTeam } from '@/core/records/teams'
import { useI18n } from '@/core/region'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { guestTeamSteps } from '@/shared/dialogs/prompt-markup'
import { beginStay } from '@/shared/forms/stay'
import { useSubmit } from '@/shared/forms/submit'
import { refreshGuestCases } from '@/teams/guest-cases'

/** Gives the actions of an organisation's admins on its teams. */
export function useOrgTeamActions(orgUid: string) {
  const root = useRoot<MainRoot>()
  const { i18n } = useI18n()
  const { submit } = useSubmit()

  async function removeOrgTeam(team: KnownTeam) {
    const { team_uid } = team
    if (!(await submit((step) => refreshGuestCases(root, team_uid, step)))) return
    const { name, guest_case_counts } = team
    if (guest_case_counts.OPEN) {
      root.$prompt.ok(
        'Unable to Delete Team',
        `This is a guest team and has active cases<br><strong>Steps to delete team</strong>${guestTeamSteps(team)}`,
        { subTextTag: null },
      )
      return
    }
    root.globalModals.deleteEntityModalData = {
      title: 'Delete Team?',
      desc: `Any claimed cases will be abandoned.<br>${i18n.value.Org} admins can restore deleted teams.`,
      validate: { expected: name ?? '', label: 'Enter team name to delete' },
      async deleteFn() {
        const { isSameUser } = beginStay(root)
        const { data, ...reply } = await root.teamGet(team_uid)
        if (!isSameUser() || !root.succeeded(reply)) return false
        if (data?.guest_case_counts?.OPEN) {
          root.$toaster.error('A guest has written to the team meanwhile')
          return false
        }
        // Skips the request if an earlier one has succeeded but its answer was lost.
        const isDeleted = data?.deleted || root.succeeded(await root.orgRemoveTeam(orgUid, team_uid))
        if (isDeleted) root.$toaster.success('Team Deleted')
        return isDeleted
      },
    }
  }

  async function restoreTeam({ team_uid }: KnownTeam) {
    const isRestored = root.succeeded(await root.orgReactivateTeam(orgUid, team_uid))
    if (isRestored)
      root.$toaster.success('Team Restored', {
        duration: 8000,
        action: [
          {
            text: 'Manage Team',
            onClick(_event, toast) {
              toast.goAway(0)
              void root.$router.push(`/teams/${team_uid}/people`)
            },
          },
          root.$toaster.CLOSE_ACTION,
        ],
      })
    return isRestored
  }

  /** Asks to join a team without an admin. The server makes admins of the organisation its admin. */
  const becomeAdmin = ({ team_uid }: KnownTeam) => root.teamRequestJoin(team_uid)

  return { removeOrgTeam, restoreTeam, becomeAdmin }
}
