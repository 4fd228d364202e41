import type { Router } from 'vue-router'
import { isNavigationFailure, NavigationFailureType } from 'vue-router'
import type { Root } from './root'

const destinations = new WeakMap<Router, string>()

/** Records where a navigation in progress leads. Must be installed before any guard. */
export function followDestination(router: Router): void {
  const arrive = () => void destinations.delete(router)
  router.beforeEach(({ path }) => void destinations.set(router, path))
  router.afterEach((_to, _from, failure) => {
    // A cancelled navigation was replaced by another one, which is still in progress.
    if (!isNavigationFailure(failure, NavigationFailureType.cancelled)) arrive()
  })
  router.onError(arrive)
}

/** Gives the path of the page that is opening, otherwise of the current page. */
export const destinationOf = ({ $router, $route }: Root): string => destinations.get($router) ?? $route.path
