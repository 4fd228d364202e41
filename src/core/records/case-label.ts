import type { CaseRecord } from './cases'
import type { Root } from '../root'

/** The badge that shows the state of a case. */
export interface CaseBadge {
  slug: 'CLOSED' | 'UNCLAIMED' | 'MY_CASE' | 'CLAIMED'
  text?: string
  icon?: string
  class: string
}

/** Gives the case number that users see, for example "ABC0007". */
export const fullCaseNumber = (case_prefix: string | null | undefined, case_id: number): string =>
  `${case_prefix ?? ''}${String(case_id).padStart(4, '0')}`

/** Gives the same number, or an empty text until both the team and the case are known. */
export const caseNumber = (
  { case_prefix }: { case_prefix: string | null },
  case_id: number | null,
): string => (case_prefix && case_id ? fullCaseNumber(case_prefix, case_id) : '')

/** Gives the badge of a case. `inTeam` chooses the wording of the team's own screens. */
export function caseLabel(
  { state, claimed_by, claimed_from_team }: Pick<CaseRecord, 'state' | 'claimed_by' | 'claimed_from_team'>,
  team: { team_uid: string } | null | undefined,
  root: Pick<Root, 'userObj'>,
  inTeam = false,
): CaseBadge {
  const badge = (slug: CaseBadge['slug']) => ({ slug, class: `case-label--${slug}` })
  const speaksToTeam = !!team && inTeam
  if (state === 'CLOSED') return { ...badge('CLOSED'), icon: 'icon-cancel' }
  if (!claimed_by) return { ...badge('UNCLAIMED'), text: speaksToTeam ? 'Unclaimed' : 'Pending' }

  const isFromTeam = claimed_from_team === team?.team_uid
  const claimedClasses = `case-label--CLAIMED${isFromTeam ? '' : ' case-label--CLAIMED_BY_OTHER'}`
  if (isFromTeam && claimed_by === root.userObj.user_uid)
    return {
      slug: 'MY_CASE',
      text: 'My Case',
      icon: 'icon-star',
      class: `case-label--MY_CASE ${claimedClasses}`,
    }
  return {
    slug: 'CLAIMED',
    class: claimedClasses,
    ...(speaksToTeam ? { text: 'Claimed' } : { text: 'Active', icon: 'icon-star' }),
  }
}
