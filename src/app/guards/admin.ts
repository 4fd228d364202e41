import type { RouteLocationNormalized } from 'vue-router'
import type { MainRoot } from '@/core/root'
import type { AppRouter } from '../routing'

const patience = 3000

/** Lets only staff with the right level into the console. */
export function installAdminRouteGuard(router: AppRouter, root: MainRoot): void {
  const isAllowed = ({ name, path }: RouteLocationNormalized) => {
    const levels = router.adminAuths[String(name)]
    if (root.isAdmin(levels)) return true
    console.error(`User auth level not met for ${path}, requires: ${levels}`)
    return false
  }

  const isConsole = ({ path }: RouteLocationNormalized) => path.startsWith('/zozi-admin')

  let isWaiting = false

  /** A restored session learns its levels from the server. */
  function checkLater() {
    isWaiting = true
    const check = () => {
      isWaiting = false
      unwatch()
      clearTimeout(timer)
      const route = router.currentRoute.value
      if (isConsole(route) && !isAllowed(route)) void router.replace('/')
    }
    const unwatch = root.$watch(() => root.userObj.auths, check)
    const timer = setTimeout(check, patience)
  }

  router.beforeEach((to) => {
    if (!isConsole(to) || isWaiting) return
    if (root.isInitialized) return isAllowed(to) || '/'
    checkLater()
  })
}
