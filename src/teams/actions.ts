import { watch } from 'vue'
import type { KnownTeam } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import { removeTeamMember, useLeaving } from './leave'
import { requestSetActive } from './set-active'

/** What the user does about their own place in a team. What the server refuses is shown. */
export function useTeamActions(teamObj: () => KnownTeam) {
  const root = useRoot<MainRoot>()
  const { requestSetInactive, requestLeaveTeam } = useLeaving()

  const joinTeam = async () => root.succeeded(await root.teamRequestJoin(teamObj().team_uid))

  async function acceptMyPendingTeam() {
    const { team_uid } = teamObj()
    if (!root.succeeded(await root.teamAcceptInvite(team_uid))) return false
    const isDecided = () => root.knownTeam(team_uid).myLevel !== 'PENDING_INVITE'
    const goOn = () => {
      if (root.$route.params.team_uid === team_uid) void root.$router.replace(`/teams/${team_uid}/chat`)
    }
    // The answer may come before the news of the new level, and the chat is for members only.
    if (isDecided()) goOn()
    else watch(isDecided, goOn, { once: true })
    return true
  }

  /** Also takes back the wish to join. */
  const declineMyPendingTeam = () => removeTeamMember(root, teamObj(), root.userObj.user_uid!)

  function requestDeclineMyPendingTeam(mode?: 'cancel') {
    const team = teamObj()
    const name = `<strong>${processHtmlTags(team.name ?? '')}</strong>`
    const [title, text] =
      mode === 'cancel'
        ? ['Cancel Join?', `Are you sure you want to cancel joining ${name}?`]
        : ['Decline Invite?', `Are you sure you don't want to join ${name}?`]
    root.$prompt.yesNo(title, text).yes(() => removeTeamMember(root, team, root.userObj.user_uid!))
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
