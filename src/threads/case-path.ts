import type { Root } from '@/core/root'

/**
 * Gives the page on which the user sees a case, as a member of its team or as its creator, if there is one.
 */
export function casePath(root: Root, team_uid: string, case_id: number): string | undefined {
  if (root.myTeams.some((team) => team.team_uid === team_uid)) return `/teams/${team_uid}/case/${case_id}`
  const { user_uid, group_uid } = root.knownCase(`${team_uid}:${case_id}`)
  return group_uid && user_uid === root.userObj.user_uid ? `/cases/${group_uid}` : undefined
}
