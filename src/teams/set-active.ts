import type { KnownTeam } from '@/core/records/teams'
import type { Root } from '@/core/root'

/** Asks the user to confirm, then makes them active in the team again. */
export function requestSetActive(root: Root, { team_uid }: Pick<KnownTeam, 'team_uid'>): void {
  root.$prompt
    .yesNo(
      'Set Active?',
      'Are you sure you want to set <br>your status to <strong>Active</strong> on this team?',
      {
        while: () => root.knownTeam(team_uid).myLevel?.endsWith('_INACTIVE'),
        outdated: 'Your membership has changed meanwhile',
      },
    )
    .yes(async () => root.succeeded(await root.teamSetActive(team_uid, true)))
}
