import type { KnownOrg } from '@/core/records/orgs'
import { approvedDomains } from '@/core/records/orgs'

/** The fields of the form for an organisation. */
export interface OrgFields extends Pick<
  KnownOrg,
  'org_name' | 'description' | 'public' | 'pre_approve' | 'locations' | 'approve_domains'
> {
  invite_only: boolean
  allow_direct_registration: boolean
  sso_provider: NonNullable<KnownOrg['sso_provider']> | null
  sso_auto_join: boolean
  sso_metadata_uri: string | null
  agree: boolean | null
}

export const blankOrgForm = (): OrgFields => ({
  org_name: null,
  description: null,
  public: true,
  invite_only: false,
  pre_approve: false,
  locations: [],
  approve_domains: null,
  allow_direct_registration: false,
  sso_provider: null,
  sso_auto_join: false,
  sso_metadata_uri: null,
  agree: null,
})

/** Gives the fields from the organisation's record, or null before it has arrived. */
export function fieldsOf(org: KnownOrg): Partial<OrgFields> | null {
  if (!org.org_name) return null
  const known = Object.entries(org).filter(([name, value]) => name in blankOrgForm() && value !== null)
  // The server may keep them as a list.
  const approve_domains = approvedDomains(org.approve_domains).join(', ') || null
  return { ...Object.fromEntries(known), approve_domains }
}
