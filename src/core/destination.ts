import type { Router } from 'vue-router'
import { isNavigationFailure, NavigationFailureType } from 'vue-router'
import type { Root } from './root'

const destinations = new WeakMap<Router, string>()

/** Notes where the user is on the way to: a screen may take its time to load. Must be installed before any guard. */
export function followDestination(router: Router): void {
  const arrive = () => void destinations.delete(router)
  router.beforeEach(({ path }) => void destinations.set(router, path))
  router.afterEach((_to, _from, failure) => {
    // The navigation that took the place of this one goes on.
    if (!isNavigationFailure(failure, NavigationFailureType.cancelled)) arrive()
  })
  router.onError(arrive)
}

/** The path of the page that the user is at, or has already chosen. */
export const destinationOf = ({ $router, $route }: Root): string => destinations.get($router) ?? $route.path
