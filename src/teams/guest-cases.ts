import type { Envelope } from '@/core/protocol'
import type { MainRoot } from '@/core/root'
import type { Stay } from '@/shared/forms/stay'

/** Updates the number of open guest cases. The server sends it only with the whole team. */
export async function refreshGuestCases(
  root: MainRoot,
  team_uid: string,
  step: Stay['step'],
): Promise<Envelope> {
  const { data, ...reply } = await step(root.teamGet(team_uid))
  const counts = data?.guest_case_counts
  if (counts) root.pushTeam({ team_uid, guest_case_counts: counts })
  return reply
}
