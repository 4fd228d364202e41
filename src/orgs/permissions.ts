import type { KnownOrg } from '@/core/records/orgs'
import { isColleague } from '@/core/records/orgs'

export type OrgSection = 'feed' | 'people' | 'teams' | 'patients' | 'settings'

/** The sections of an organisation that the user may open. */
export function orgViewPermissions(org: KnownOrg): Record<OrgSection, boolean> {
  const belongs = isColleague(org)
  return {
    feed: true,
    people: belongs || org.approved,
    teams: belongs,
    patients: belongs && org.org_patients_count !== 0,
    settings: org.level === 'ADMIN',
  }
}
