import type { Root } from '@/core/root'

/** Opens a case as a member of its team sees it, or else as the person who created it. */
export function openCase(root: Root, team_uid: string, case_id: number, hash = '') {
  if (root.myTeams.some((team) => team.team_uid === team_uid))
    return root.$router.push(`/teams/${team_uid}/case/${case_id}${hash}`)
  const isMeant = (one: { team_uid: string | null; case_id: number | null }) =>
    one.team_uid === team_uid && one.case_id === case_id
  const thread = root.caseThreads.find(({ cases }) => cases.some(isMeant))
  return thread && root.$router.push(`/cases/${thread.group_uid}${hash}`)
}
