import { searchable } from '@/core/text'
import type { KnownTeam } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'

/** Invitations wait for an answer; what the user asked for waits for others. */
const places = [
  ['PENDING_INVITE'],
  ['ADMIN', 'ADMIN_INACTIVE', 'MEMBER', 'MEMBER_INACTIVE'],
  ['PENDING_REQUEST'],
]

export const orgNameOf = (root: MainRoot, { org_uid }: KnownTeam): string =>
  (org_uid && root.knownOrg(org_uid).org_name) || ''

/** The user's teams that the text finds, by their own names before those of their organisations. */
export function filterTeams(root: MainRoot): KnownTeam[] {
  const text = searchable(root.teamsFilterObj.textFind ?? '')
  const entries = root.myTeams.flatMap((team) => {
    const place = places.findIndex((levels) => levels.includes(team.myLevel!))
    const isNamed = searchable(team.name ?? '').includes(text)
    const isFound = isNamed || searchable(orgNameOf(root, team)).includes(text)
    return team.individual_uid || place < 0 || !isFound ? [] : [{ team, place, isNamed }]
  })
  return entries
    .sort(
      (a, b) =>
        a.place - b.place ||
        Number(b.isNamed) - Number(a.isNamed) ||
        (a.team.name ?? '').localeCompare(b.team.name ?? ''),
    )
    .map(({ team }) => team)
}
