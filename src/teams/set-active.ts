import type { KnownTeam } from '@/core/records/teams'
import type { Root } from '@/core/root'

/** Whether the user now takes part in the team, or no longer does. Otherwise the reason is shown. */
export const setTeamActive = async (root: Root, team_uid: string, active: boolean) =>
  root.succeeded(await root.teamSetActive(team_uid, active))

/** Asks whether the user wants to take part in the team again. */
export function requestSetActive(root: Root, { team_uid }: Pick<KnownTeam, 'team_uid'>): void {
  root.$prompt
    .yesNo(
      'Set Active?',
      'Are you sure you want to set <br>your status to <strong>Active</strong> on this team?',
    )
    .yes(() => setTeamActive(root, team_uid, true))
}
