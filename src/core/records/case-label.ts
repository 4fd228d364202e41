import type { CaseRecord } from './cases'
import type { Root } from '../root'

/** The badge that tells where a case stands. */
export interface CaseBadge {
  slug: 'CLOSED' | 'UNCLAIMED' | 'MY_CASE' | 'CLAIMED'
  text?: string
  icon?: string
  class: string
}

/** As people say it, for example "ABC0007". */
export const fullCaseNumber = (case_prefix: string | null | undefined, case_id: number): string =>
  `${case_prefix ?? ''}${String(case_id).padStart(4, '0')}`

/** The same, once both the team and the case are known. */
export const caseNumber = (
  { case_prefix }: { case_prefix: string | null },
  case_id: number | null,
): string => (case_prefix && case_id ? fullCaseNumber(case_prefix, case_id) : '')

/** `inTeam`: the badge stands in the team's own screens and speaks its words. */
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
