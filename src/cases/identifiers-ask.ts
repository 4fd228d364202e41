import type { Actionable, CaseRecord } from '@/core/records/cases'

/**
 * Gives the team's open request for identifiers to the case's creator. `meta.data` names them by uid or
 * label.
 */
export const identifiersAsk = (
  { actionables }: CaseRecord,
  creator?: string | null,
): Actionable | undefined =>
  actionables.find(
    ({ label, active, user_uid }) => active && label === 'ASK_IDENTIFIERS' && user_uid === creator,
  )
