/*
 * Changes the level of users in organisations. `changeOrgLevel` takes each organisation in turn:
 * it works out the level every user would get, asks `refusal` whether the organisation can bear
 * the change, and only then lets `changeLevel` write it and push the organisation. What users may
 * do to themselves is decided by `ownLevel`, also when they are admins.
 */
import type { Envelope } from '../../src/core/protocol'
import type { OrgLevelChange } from '../../src/core/protocol/orgs'
import type { OrgLevel } from '../../src/core/records/orgs'
import { changeProfile } from '../account/accounts'
import type { SandboxOrg } from './org-records'
import { isAdmin, isColleague, memberOf, notApproved, orgTeams, pushOrg, showPositions } from './org-records'
import { setTeamLevels } from '../teams/team-levels'
import { levelIn } from '../teams/team-records'
import type { World } from '../world'

/**
 * Gives the level that users get who ask for `wanted` themselves, or nothing if that is not for them to
 * decide.
 */
function ownLevel(world: World, org: SandboxOrg, uid: string, wanted: OrgLevel): OrgLevel | undefined {
  const now = memberOf(org, uid)?.level
  if (wanted === 'REMOVED') return wanted
  // Users make themselves members only by accepting an invitation or by stepping down from admin.
  // Nobody reaches ADMIN this way, since that falls through to the next line.
  if (wanted === 'MEMBER') return now === 'PENDING_INVITE' || now === 'ADMIN' ? wanted : undefined
  if (wanted !== 'PENDING_REQUEST' || now) return undefined
  const domain = world.accounts.get(uid)?.email.split('@')[1]
  const domains = String(org.record.approve_domains ?? '').split(/\s*,\s*/)
  // The entries in the list carry the "@". A listed domain goes before `invite_only`: it gives
  // membership at once with `pre_approve`, and a pending request otherwise.
  if (domains.includes(`@${domain}`)) return org.record.pre_approve ? 'MEMBER' : wanted
  return org.record.invite_only ? undefined : wanted
}

function changeLevel(
  world: World,
  org: SandboxOrg,
  uid: string,
  { level, opts }: OrgLevelChange,
  by: string,
) {
  const member = org.members.find((known) => known.user_uid === uid)
  if (!member) org.members.push({ user_uid: uid, level, date_joined: world.now() })
  else {
    // Removed members stay in the list, so coming back starts a new joining date instead of a
    // second entry.
    if (member.level === 'REMOVED') member.date_joined = world.now()
    member.level = level
  }
  if (level === 'REMOVED' && opts?.removeFromOrgTeams)
    for (const team of orgTeams(world, org.org_uid))
      if (levelIn(team, uid)) setTeamLevels(world, team, [[uid, 'REMOVED']], by)
  // An organisation that has lost its last colleague counts as deleted, and later changes find it
  // no more.
  if (!org.members.some((known) => isColleague(org, known.user_uid))) org.record.deleted = true
  showPositions(world, uid)
  // Pushes the profile, because the organisation's features come and go with the membership.
  if (world.accounts.has(uid)) changeProfile(world, uid, {})
}

/** Gives the reason why these users cannot get this level, or nothing if they can. */
function refusal(org: SandboxOrg, uids: string[], level: OrgLevel): string | undefined {
  const isAdding =
    level !== 'REMOVED' && level !== 'PENDING_REQUEST' && uids.some((uid) => !isColleague(org, uid))
  if (isAdding && !org.record.approved) return notApproved.error
  // Raising somebody to admin cannot cost the organisation its last one, so the checks below do
  // not apply.
  if (level === 'ADMIN') return undefined
  if (uids.includes(org.record.org_default_admin ?? '')) return 'The default admin stays'
  const others = org.members.filter(({ user_uid }) => !uids.includes(user_uid) && isColleague(org, user_uid))
  const losesAdmin = uids.some((uid) => isAdmin(org, uid)) && !others.some(({ level }) => level === 'ADMIN')
  // With admin A and member B, A can neither leave nor step down. If A is alone, leaving is
  // allowed and closes the organisation, but stepping down is still refused.
  return losesAdmin && (others.length || level !== 'REMOVED')
    ? 'Make sure there is at least one other admin'
    : undefined
}

/** Changes the level of users in organisations, if the asker may. Without `user_uids`, that of the asker. */
export function changeOrgLevel(world: World, change: OrgLevelChange, asker: string): Envelope {
  const { org_uids, user_uids = [asker], level } = change
  for (const org_uid of org_uids) {
    const org = world.orgs.get(org_uid)
    if (!org || org.record.deleted) return { error: 'Organisation not found' }
    const given = user_uids.map((uid) =>
      uid === asker ? ownLevel(world, org, uid, level) : isAdmin(org, asker) ? level : undefined,
    )
    // One level that may not be given refuses the request before anybody in this organisation is
    // changed.
    if (given.includes(undefined)) return { error: 'Members join this organisation by invitation' }
    const refused = refusal(org, user_uids, level)
    if (refused) return { error: refused }
    user_uids.forEach((uid, index) =>
      changeLevel(world, org, uid, { ...change, level: given[index]! }, asker),
    )
    pushOrg(world, org_uid)
  }
  return {}
}
