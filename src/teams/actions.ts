import { watch } from 'vue'
import type { KnownTeam } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import { beginStay } from '@/shared/forms/stay'
import { useSubmit } from '@/shared/forms/submit'
import { useTeamLeaving } from './leave'
import { requestSetActive } from './set-active'

/** The actions of the user on their own membership in a team. The caller shows the errors. */
export function useTeamActions(teamObj: () => KnownTeam) {
  const root = useRoot<MainRoot>()
  const { requestSetInactive, requestLeaveTeam } = useTeamLeaving()
  const { submit } = useSubmit(undefined, { inParallel: true })

  const joinTeam = () => root.teamRequestJoin(teamObj().team_uid)

  async function acceptMyPendingTeam() {
    const { team_uid } = teamObj()
    const { isHere } = beginStay(root)
    const reply = await root.teamAcceptInvite(team_uid)
    if (reply.error) return reply
    const isDecided = () => root.knownTeam(team_uid).myLevel !== 'PENDING_INVITE'
    const goOn = () => {
      if (isHere() && root.$route.params.team_uid === team_uid)
        void root.$router.replace(`/teams/${team_uid}/chat`)
    }
    // The reply may arrive before the push with the new level, without which the chat does not open.
    if (isDecided()) goOn()
    else watch(isDecided, goOn, { once: true })
    return reply
  }

  /** Declines an invitation, or withdraws the user's request to join. */
  const declineMyPendingTeam = () => root.teamRemoveMember(teamObj().team_uid, root.userObj.user_uid!)

  function requestDeclineMyPendingTeam(mode?: 'cancel') {
    const team = teamObj()
    const name = `<strong>${processHtmlTags(team.name ?? '')}</strong>`
    const [title, text] =
      mode === 'cancel'
        ? ['Cancel Join?', `Are you sure you want to cancel joining ${name}?`]
        : ['Decline Invite?', `Are you sure you don't want to join ${name}?`]
    root.$prompt
      .yesNo(title, text, {
        while: () => team.myLevel?.startsWith('PENDING'),
        outdated: 'Your membership has changed meanwhile',
      })
      .yes(() => submit(() => root.teamRemoveMember(team.team_uid, root.userObj.user_uid!)))
  }

  return {
    joinTeam,
    acceptMyPendingTeam,
    declineMyPendingTeam,
    requestDeclineMyPendingTeam,
    requestSetActive: () => requestSetActive(root, teamObj()),
    requestSetInactive: () => requestSetInactive(teamObj()),
    requestLeaveTeam: () => requestLeaveTeam(teamObj()),
    submitCase: () => root.$router.push(`/cases/new?team_uid=${teamObj().team_uid}`),
  }
}
