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

  function leaveIfRefused() {
    const route = router.currentRoute.value
    if (root.userObj.token && isConsole(route) && !isAllowed(route)) void router.replace('/')
  }

  /** Checks the page once the server has sent the levels of the user and the help account. */
  function checkLater() {
    isWaiting = true
    let areLevelsKnown = false
    const check = (isLate = false) => {
      const route = router.currentRoute.value
      const isForHelp = router.adminAuths[String(route.name)] === 'ZOZI_HELP_USER'
      if (!isLate && !(areLevelsKnown && (root.adminHelpAccount || !isForHelp))) return
      isWaiting = false
      for (const unwatch of watches) unwatch()
      clearTimeout(timer)
      leaveIfRefused()
    }
    const watches = [
      root.$watch(
        () => root.userObj.auths,
        () => {
          areLevelsKnown = true
          check()
        },
      ),
      root.$watch(
        () => root.adminHelpAccount,
        () => check(),
      ),
    ]
    // Checks at the latest `patience` after the connection, which brings the levels.
    let timer: ReturnType<typeof setTimeout> | undefined
    watches.push(
      root.$watch(
        () => root.wsConnected,
        (isConnected) => isConnected && (timer ??= setTimeout(check, patience, true)),
        { immediate: true },
      ),
    )
  }

  // Leaves the console when the user loses the level for the page.
  root.$watch(
    () => root.userObj.auths?.join(),
    () => isWaiting || leaveIfRefused(),
  )

  router.beforeEach((to) => {
    if (!isConsole(to) || isWaiting) return
    if (root.isInitialized) return isAllowed(to) || '/'
    checkLater()
  })
}
