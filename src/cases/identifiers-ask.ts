import type { Actionable, CaseRecord } from '@/core/records/cases'

/** What the team still waits for from the person who brought the case: the uids of identifiers in `meta.data`. */
export const identifiersAsk = (
  { actionables }: CaseRecord,
  creator?: string | null,
): Actionable | undefined =>
  actionables.find(
    ({ label, active, user_uid }) => active && label === 'ASK_IDENTIFIERS' && user_uid === creator,
  )
