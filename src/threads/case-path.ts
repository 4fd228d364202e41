import type { Root } from '@/core/root'

/** Where a member of its team sees a case, or else the person who created it. Nobody else has a page of it. */
export function casePath(root: Root, team_uid: string, case_id: number): string | undefined {
  if (root.myTeams.some((team) => team.team_uid === team_uid)) return `/teams/${team_uid}/case/${case_id}`
  const { user_uid, group_uid } = root.knownCase(`${team_uid}:${case_id}`)
  return group_uid && user_uid === root.userObj.user_uid ? `/cases/${group_uid}` : undefined
}
