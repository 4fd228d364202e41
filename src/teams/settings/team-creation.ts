import type { DataOf } from '@/core/protocol'
import type { Envelope } from '@/core/protocol/envelope'
import type { TeamForm } from '@/core/protocol/teams'
import type { MainRoot } from '@/core/root'
import { correctSameThing } from '@/core/same-thing'
import { sendOnce } from '@/core/send-once'
import type { TeamFields } from './team-form'

type Created = Envelope & { team_uid?: string }

/** Makes a team once. What has been changed since the answer was lost is changed in the team. */
export const useTeamCreation = <F extends TeamForm & Partial<TeamFields>>(
  root: MainRoot,
  toUpdate: (team_uid: string, fields: F) => DataOf<'team-update'>,
) =>
  sendOnce<F, Created, string[], string>(root, 'team', {
    mark: () => root.myTeams.map(({ team_uid }) => team_uid),
    async search(known, { name, org_uid }) {
      const { error } = await root.getMyTeams()
      const made = root.myTeams.find(
        (team) => !known.includes(team.team_uid) && team.name === name && team.org_uid === org_uid,
      )
      return { error, made: made?.team_uid }
    },
    send: (fields) => root.teamCreate(fields),
    found(team_uid, fields, isCertain) {
      if (isCertain) return { team_uid }
      const made = root.knownTeam(team_uid).name ?? ''
      return correctSameThing<Created>(root, made, fields.name ?? '', async () => ({
        ...(await root.teamUpdate(toUpdate(team_uid, fields))),
        team_uid,
      }))
    },
  })
