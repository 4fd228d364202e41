import type { Envelope } from '@/core/protocol/envelope'
import type { MainRoot } from '@/core/root'
import type { TeamFields } from './team-form'
import { toTeamUpdate } from './team-form'

/** Makes the team once: after an answer that was lost, the next try finds what the first one has made. */
export function useTeamCreation(root: MainRoot) {
  let known: Set<string> | undefined

  return async (fields: TeamFields): Promise<Envelope & { team_uid?: string }> => {
    if (known) {
      const { error } = await root.getMyTeams()
      if (error) return { error }
      const made = root.myTeams.find(
        (team) => !known!.has(team.team_uid) && team.name === fields.name && team.org_uid === fields.org_uid,
      )
      // Something may have been changed since.
      if (made) {
        const { team_uid } = made
        return { ...(await root.teamUpdate(toTeamUpdate(team_uid, fields))), team_uid }
      }
    }
    known ??= new Set(root.myTeams.map(({ team_uid }) => team_uid))
    return root.teamCreate(fields)
  }
}
