/*
 * Decides which page of a team a user may open and keeps the record of that team at hand. Before a
 * page resolves, prepare stores the team in root.preloadTeamObj, and redirect then judges that
 * same field through allowedPath, so prepare has to come first. The values given by watched have
 * the current page judged again when the membership, load state or focus mode changes.
 */
import type { RouteLocationNormalized } from 'vue-router'
import { isColleague } from '@/core/records/orgs'
import type { KnownTeam } from '@/core/records/teams'
import { isInTeam } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { once } from '../once'
import type { AppRouter } from '../routing'
import { arrival } from './arrival'
import { installRecordGuard } from './record-guard'

/** Gives the organisation of a team. Its members may see the team without being in it. */
const orgOf = (root: MainRoot, { org_uid }: KnownTeam) => (org_uid ? root.knownOrg(org_uid) : null)

const adminRoutes = ['Team-Settings', 'Team-Avatar']

/**
 * Labels are requested over the socket, so without a connection the request waits for the next
 * connected event.
 */
function loadLabels(root: MainRoot) {
  if (root.wsConnected) void root.getTeamLabels()
  else once(root, 'connected', () => root.getTeamLabels())
}

/** Gives the path of the requested page of a team if the user may see it, otherwise that of another page. */
async function allowedPath(root: MainRoot, { path, name, params }: RouteLocationNormalized): Promise<string> {
  const team = root.preloadTeamObj
  const base = `/teams/${params.team_uid}`
  if (!team) return path

  const isLeft = team.myLevel === 'REMOVED' && name !== 'Team-People'
  // The base page is exempt because it is the target itself. A team that was not found then stays
  // there through the load state check below.
  if ((isLeft || team._loadState === 'NOT_FOUND') && path !== base) return base
  if (root.focusMode && path === base) return path
  if (team._loadState !== 'OK') return path

  if (!isInTeam(team.myLevel)) {
    if (name !== 'Team-Index' && name !== 'Team-People') return base
    // The level in the organisation decides the next line, so the organisation has to arrive
    // first.
    await arrival(root, () => orgOf(root, team))
    return isColleague(orgOf(root, team) ?? {}) ? `${base}/people` : base
  }
  if (team.myActive === false) return `${base}/people`
  // The base path is never a final page for an active member: /teams/t1 leads to /teams/t1/chat,
  // and so does Team-Settings for a member who is not an ADMIN.
  const mayStay = path !== base && (!adminRoutes.includes(String(name)) || team.myLevel === 'ADMIN')
  return mayStay ? path : `${base}/chat`
}

export function installTeamRouteGuard(router: AppRouter, root: MainRoot): void {
  installRecordGuard(router, root, {
    async prepare({ path, params }, from) {
      const uid = String(params.team_uid ?? '')
      const uidBefore = from.params.team_uid
      if (uidBefore && uidBefore !== uid) root.resetTeamCasesFilterObj()
      if (uid && path.startsWith('/teams') && !from.path.startsWith('/teams')) loadLabels(root)
      // Switching tabs within a team keeps the record that is already there.
      if (uid && root.preloadTeamObj?.team_uid === uid) return
      root.preloadTeamObj = uid ? root.knownTeam(uid) : null
      await arrival(root, () => root.preloadTeamObj)
    },

    async redirect(route) {
      if (!route.path.startsWith('/teams') || !route.params.team_uid) return
      const path = await allowedPath(root, route)
      return path === route.path ? undefined : path
    },

    watched() {
      const { focusMode, preloadTeamObj: team } = root
      const { team_uid, _loadState, myLevel, myActive } = team ?? {}
      const orgLevel = team && !isInTeam(team.myLevel) && orgOf(root, team)?.level
      // Joined to one string, the values are compared by content; a new array would count as a
      // change at every run.
      return [focusMode, team_uid, _loadState, myLevel, myActive, orgLevel].join()
    },
  })
}
