/*
 * Creates a team through `once`, and gives it the means to recognise a team that has already been
 * made. `mark` notes the uids of the user's teams, and `find` reloads the teams and compares them
 * with those uids.
 */
import { once } from '@/core/once'
import type { Envelope } from '@/core/protocol/envelope'
import type { TeamForm } from '@/core/protocol/teams'
import type { Root } from '@/core/root'

type Created = Envelope & { team_uid?: string }

const makingTeam = once<TeamForm, string[], string>({
  kind: 'team',
  mark: (root) => root.myTeams.map(({ team_uid }) => team_uid),
  async find(root, { name, org_uid }, known) {
    const { error } = await root.getMyTeams()
    // A team of the same name that was known at the mark does not count, nor does a new one in
    // another organisation.
    const made = root.myTeams.find(
      (team) => !known.includes(team.team_uid) && team.name === name && team.org_uid === org_uid,
    )
    return { error, made: made?.team_uid }
  },
  names: (root, uid, { name }) => ({
    there: root.knownTeam(uid).name ?? '',
    path: `/teams/${uid}/settings`,
    wanted: name ?? '',
  }),
})

/** Makes a team once. `writing` is the key of its draft. */
export const makeTeam = (root: Root, writing: string, fields: TeamForm): Promise<Created> =>
  makingTeam.send(root, writing, fields, async (made): Promise<Created> =>
    made ? { team_uid: made } : root.teamCreate(fields),
  )
