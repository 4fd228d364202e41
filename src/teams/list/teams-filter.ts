import { searchable } from '@/core/text'
import type { KnownTeam } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'

/** The order of the levels: invitations first, because the user has to answer them. */
const places = [
  ['PENDING_INVITE'],
  ['ADMIN', 'ADMIN_INACTIVE', 'MEMBER', 'MEMBER_INACTIVE'],
  ['PENDING_REQUEST'],
]

export const orgNameOf = (root: MainRoot, { org_uid }: KnownTeam): string =>
  (org_uid && root.knownOrg(org_uid).org_name) || ''

/** Gives the user's teams that match the text, first by their own name, then by that of the organisation. */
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
