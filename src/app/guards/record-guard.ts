import type { RouteLocationNormalized } from 'vue-router'
import { isNavigationFailure, NavigationFailureType } from 'vue-router'
import type { MainRoot } from '@/core/root'
import type { AppRouter } from '../routing'

type Target = string | undefined

export interface RecordRules {
  /** Gets the record that the page is about. */
  prepare(to: RouteLocationNormalized, from: RouteLocationNormalized): Promise<void>
  /** Where to go in place of the page, if it may not be shown. */
  redirect(route: RouteLocationNormalized): Target | Promise<Target>
  /** The values that the rules depend on. */
  watched(): unknown
}

/** Applies the rules before a page resolves, and to the current page when a watched value changes. */
export function installRecordGuard(router: AppRouter, root: MainRoot, rules: RecordRules): void {
  let isResolving = false
  let isDue = false

  async function check() {
    isDue = isResolving
    if (isResolving) return
    const route = router.currentRoute.value
    const target = await rules.redirect(route)
    if (target && route === router.currentRoute.value && !isResolving) await router.replace(target)
  }

  router.beforeResolve(async (to, from) => {
    isResolving = true
    await rules.prepare(to, from)
    return rules.redirect(to)
  })

  const settled = () => {
    isResolving = false
    if (isDue) void check()
  }
  router.afterEach((_to, _from, failure) => {
    // After a cancelled navigation, the one that replaced it is still resolving.
    if (!isNavigationFailure(failure, NavigationFailureType.cancelled)) settled()
  })
  router.onError(settled)

  root.$watch(rules.watched, check)
}
