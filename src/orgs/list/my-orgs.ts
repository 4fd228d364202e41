import type { KnownOrg, OrgLevel } from '@/core/records/orgs'

/** The order of the list: invitations first, requests to join last. Other levels are not listed. */
const groupOf: Partial<Record<OrgLevel, number>> = {
  PENDING_INVITE: 0,
  ADMIN: 1,
  MEMBER: 1,
  FOLLOWER: 2,
  PENDING_REQUEST: 3,
}

const group = ({ level }: KnownOrg) => (level ? groupOf[level] : undefined)

/** Gives the user's organisations whose name contains the text, in the order of the list. */
export function displayOrgs(orgs: KnownOrg[], text?: string | null): KnownOrg[] {
  const wanted = (text ?? '').toLowerCase()
  return orgs
    .filter((org) => group(org) !== undefined && (org.org_name ?? '').toLowerCase().includes(wanted))
    .sort((a, b) => group(a)! - group(b)! || (a.org_name ?? '').localeCompare(b.org_name ?? ''))
}

export const isMine = (org?: KnownOrg) => !!org && group(org) === groupOf.MEMBER
