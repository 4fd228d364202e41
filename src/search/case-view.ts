import type { CaseRecord } from '@/core/records/cases'
import type { Root } from '@/core/root'
import { caseNumber } from '@/core/records/case-label'

/** A link to a case in one of the user's teams. */
interface TeamAccess {
  number: string
  path: string
}

export interface CaseView {
  record: CaseRecord
  status: { text: string; priority: string | null }
  /** The team of the case, preceded by the case number if it is unambiguous. */
  place: string
  /** Missing if the user has the case in several teams, or in none. */
  path?: string
  /** The links for a user who neither created nor claimed the case. */
  teams: TeamAccess[]
}

type Persona = 'creator' | 'claimer' | 'team'

const statuses = { creator: 'Active', claimer: 'My Case', team: 'Claimed' }

function statusOf({ state, claimed_by, priority }: CaseRecord, persona: Persona): CaseView['status'] {
  if (state === 'CLOSED') return { text: 'Closed', priority: null }
  if (claimed_by) return { text: statuses[persona], priority: null }
  return { text: persona === 'creator' ? 'Pending' : 'Unclaimed', priority }
}

/** Gives a case as the user sees it. A case that was sent to several teams has a key for each. */
export function viewCase(root: Root, keys: string[]): CaseView {
  const me = root.userObj.user_uid
  const sent = root.knownCase(keys[0]!)
  const { claimed_from_team } = sent
  const claimedKey =
    claimed_from_team !== sent.team_uid && keys.find((key) => key.split(':')[0] === claimed_from_team)
  const first = claimedKey ? root.knownCase(claimedKey) : sent
  const persona = first.claimed_by === me ? 'claimer' : first.user_uid === me ? 'creator' : 'team'

  const ownKeys =
    persona === 'team'
      ? keys.filter((key) =>
          root.myTeams.some((team) => key.startsWith(`${team.team_uid}:`) && root._teamIsMember(team)),
        )
      : []
  const record = ownKeys.length ? root.knownCase(ownKeys[0]!) : first
  const numberOf = ({ team_uid, case_id }: CaseRecord) => caseNumber(root.knownTeam(team_uid), case_id)
  const teamPath = ({ team_uid, case_id }: CaseRecord) => `/teams/${team_uid}/case/${case_id}`

  const isWithOneTeam = persona === 'claimer' || ownKeys.length === 1
  const hasNumber = isWithOneTeam || (persona === 'creator' && !!record.claimed_by)
  const ownPath = persona === 'creator' && record.group_uid ? `/cases/${record.group_uid}` : undefined
  const team = record.team_uid ? root.knownTeam(record.team_uid).name : ''
  return {
    record,
    status: statusOf(record, persona),
    place: [hasNumber && numberOf(record), team].filter(Boolean).join(': '),
    path: isWithOneTeam ? teamPath(record) : ownPath,
    teams: ownKeys.map((key) => {
      const one = root.knownCase(key)
      return { number: numberOf(one) || root.knownTeam(one.team_uid).name || 'Case', path: teamPath(one) }
    }),
  }
}
