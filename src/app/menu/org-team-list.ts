/*
 * Prepares the user's teams for the side menu, grouped by organisation and as a shortened flat
 * list. Both views use the same order, which depends on the pins in root.userAttr, so a change
 * made by pinTeam reorders them once it shows up in that attribute.
 */
import type { ComputedRef } from 'vue'
import { computed, ref } from 'vue'
import type { KnownOrg } from '@/core/records/orgs'
import type { KnownTeam } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'

export interface OrgGroup {
  org: KnownOrg
  teams: KnownTeam[]
}

const firstTeams = 10

const byName = (a: KnownTeam, b: KnownTeam) => (a.name ?? '').localeCompare(b.name ?? '')

/**
 * Only unpinned teams are stored, so a team counts as pinned until the user unpins it, also when
 * nothing is stored yet.
 */
export const isPinnedTeam = (root: MainRoot, { team_uid }: KnownTeam) =>
  !root.userAttr.unpinnedTeams?.includes(team_uid)

/** Pins or unpins a team. The menu shows pinned teams even if they have nothing unread. */
export async function pinTeam(root: MainRoot, team: KnownTeam, isPinned: boolean) {
  if (isPinned === isPinnedTeam(root, team)) return
  const others = (root.userAttr.unpinnedTeams ?? []).filter((uid) => uid !== team.team_uid)
  const unpinned = isPinned ? others : [...others, team.team_uid]
  root.succeeded(await root.userAttrAdd('unpinnedTeams', unpinned))
}

/** Gives the user's teams for the menu: by organisation, and as a plain list for focus mode. */
export function useOrgTeamList(root: MainRoot) {
  /** Sorts by name, pinned teams first. */
  const inOrder = (teams: KnownTeam[]) => {
    const level = (team: KnownTeam) => (isPinnedTeam(root, team) ? 0 : 1)
    // The copy protects the root's own array, since sort works in place. The second sort is stable
    // and so keeps the name order within pinned and unpinned teams.
    return [...teams].sort(byName).sort((a, b) => level(a) - level(b))
  }

  const orgGroups: ComputedRef<OrgGroup[]> = computed(() => {
    const groups = new Map<string, KnownTeam[]>()
    // Starting with empty groups lists organisations in which the user has no team. A team whose
    // organisation was skipped here still creates a group in the next loop.
    for (const { org_uid, level } of root.myOrgs) if (level !== 'REMOVED') groups.set(org_uid, [])
    for (const team of root.myTeams)
      if (team.org_uid) groups.set(team.org_uid, [...(groups.get(team.org_uid) ?? []), team])
    return [...groups]
      .map(([uid, teams]) => ({ org: root.knownOrg(uid), teams: inOrder(teams) }))
      .sort((a, b) => (a.org.org_name ?? '').localeCompare(b.org.org_name ?? ''))
  })

  const focusShowAllTeams = ref(false)
  const focusTeams = computed(() =>
    inOrder(root.myTeams).slice(0, focusShowAllTeams.value ? undefined : firstTeams),
  )
  // Zero or negative when all teams fit: 13 teams give 3, 8 teams give -2.
  const moreTeams = computed(() => root.myTeams.length - firstTeams)

  return { orgGroups, focusTeams, focusShowAllTeams, moreTeams }
}
