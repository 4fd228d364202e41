import { shallowReactive, toRaw } from 'vue'
import { remove } from '../list'
import type { CaseRecord } from '../records/cases'
import { KnownTeams } from '../records/teams'
import type { Root } from '../root'

/** The keys of the cases that concern the signed-in user. */
interface OwnCases {
  user_uid?: string
  /** Open cases that the user has claimed for the team they belong to. */
  claimed: Set<string>
  toAction: Set<string>
}

// Both are updated case by case, so that the cost of a push does not grow with the number of cases. They are
// keyed by the list of cases, because sign-out replaces it.
const ownCasesOfList = new WeakMap<object, OwnCases>()
const inTeamOfList = new WeakMap<object, Set<string>>()

const mark = (keys: Set<string>, key: string, holds: boolean) => (holds ? keys.add(key) : keys.delete(key))

function file({ user_uid, claimed, toAction }: OwnCases, record: CaseRecord) {
  const { case_key, _loadState, state, claimed_by, claimed_from_team, team_uid, actionables } = record
  const isThere = !!user_uid && _loadState === 'OK'
  const isClaimed = state === 'OPEN' && claimed_by === user_uid && claimed_from_team === team_uid
  const asks = actionables.some((one) => one.active && one.user_uid === user_uid)
  mark(claimed, case_key, isThere && isClaimed)
  mark(toAction, case_key, isThere && asks)
}

export function ownCases(root: Root): OwnCases {
  const list = toRaw(root.casesStore)
  const { user_uid } = root.userObj
  const known = ownCasesOfList.get(list)
  if (known?.user_uid === user_uid && known) return known
  const own = {
    user_uid,
    claimed: shallowReactive(new Set<string>()),
    toAction: shallowReactive(new Set<string>()),
  }
  for (const record of list) file(own, record)
  ownCasesOfList.set(list, own)
  return own
}

/** Brings the lists that hold these cases up to date: the user's own, and the `cases` of each team. */
export function fileCases(root: Root, records: CaseRecord[]): void {
  const list = toRaw(root.casesStore)
  const inTeam = inTeamOfList.get(list) ?? new Set()
  inTeamOfList.set(list, inTeam)
  const own = ownCases(root)

  for (const record of records) {
    file(own, toRaw(record))
    const { case_key, team_uid, _loadState } = record
    const belongs = _loadState === 'OK'
    if (!team_uid || belongs === inTeam.has(case_key)) continue
    const { cases } = KnownTeams(root.knownTeamsStore).get(team_uid, true)
    if (belongs) cases.push(record)
    else remove(cases, record)
    mark(inTeam, case_key, belongs)
  }
}
