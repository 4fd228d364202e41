/*
 * Decides which animation a navigation gets and keeps a copy of the view that is being left while
 * it runs. The guard before a navigation fills one shared state object and makes the copies. The
 * hook after it stores the outcome in the meta of the new route, clears the state for the next
 * navigation and lets the copies go. The stored list position matters later, because the next
 * navigation reads it from the route it leaves.
 */
import type { RouteLocationNormalized, Router, RouterHistory } from 'vue-router'
import { isNavigationFailure, NavigationFailureType } from 'vue-router'
import type { RouteTransition } from './routing'

const listPositionPaths = [
  '/messages',
  '/patients',
  '/cases',
  '/teams',
  '/orgs',
  '/contacts',
  '/zozi-admin',
  '/d',
]

type View = 'default' | 'list'
const viewClasses = { default: 'layout__default-route', list: 'layout__list-panel' }

/** Which views have a copy in the page. */
export const routeCloneState: Record<View, boolean> = { default: false, list: false }

const cloneFades = 1000
const startUpSettles = 500

/** On phones, copies the view that the user leaves, so that it can slide out while the new one slides in. */
function cloneView(view: View) {
  if (!document.documentElement.classList.contains('is-mobile')) return
  const name = viewClasses[view]
  // A copy from an earlier navigation may still be fading, so copies are excluded. Otherwise a
  // copy could be copied again.
  const shown = document.querySelector(`.${name}:not(.${name}--clone)`)
  if (!shown) return
  const clone = shown.cloneNode(true) as HTMLElement
  clone.classList.add(`${name}--clone`)
  // The copy has no working listeners, so it must not take focus or clicks.
  clone.inert = true
  shown.after(clone)
  routeCloneState[view] = true
}

function removeClones(view: View) {
  if (!routeCloneState[view]) return
  // The flag drops at once, while the elements stay for another second. The node list is static,
  // so a copy made in the meantime is not removed by this timer.
  routeCloneState[view] = false
  const clones = document.querySelectorAll(`.${viewClasses[view]}--clone`)
  setTimeout(() => clones.forEach((clone) => clone.remove()), cloneFades)
}

const isListRoot = ({ path }: RouteLocationNormalized) => listPositionPaths.includes(path)
const sectionOf = ({ path }: RouteLocationNormalized) => path.split('/')[1]

const leavesListSection = (to: RouteLocationNormalized, from: RouteLocationNormalized) =>
  isListRoot(from) && sectionOf(to) !== sectionOf(from)

/** Chooses for every navigation how the layouts animate it. Must be installed before any guard. */
export function followTransitions(router: Router, history: RouterHistory): RouteTransition {
  const state: RouteTransition = { listPositionPaths, noListTransition: true, listPosition: false }
  let settling: ReturnType<typeof setTimeout>

  history.listen((current, from, { direction }) => {
    state.external = { direction, current, from }
  })

  router.beforeEach((to, from) => {
    const { transition: asked, ...query } = to.query
    // A value that is already set wins, such as the 'bwd' that `back` sets beforehand. When the
    // user moves through the history, the address and the route meta are ignored and the direction
    // decides.
    if (!state.external) state.transition ||= asked ? String(asked) : to.meta.transition
    state.transition ||= state.external?.direction === 'back' ? 'bwd' : 'fwd'

    const isEntered = from.path !== '/' && !isListRoot(from)
    const listPosition = isListRoot(to) && (isEntered ? 'enter' : true)
    if (listPosition) state.transition = 'up'
    // Changing between a list root and another page cancels the transition. From /messages to
    // /patients both sides are list roots and 'up' stays; from /messages to /messages/a they
    // differ and it becomes undefined.
    if (!!listPosition !== !!from.meta.listPosition) state.transition = undefined
    state.listPosition = listPosition

    // The redirect drops `transition` from the address and runs this guard again. The value
    // survives in the state, and since the copies are made below, the first pass makes none.
    if (asked !== undefined) return { path: to.path, query, hash: to.hash }
    if (listPosition === 'enter') cloneView('default')
    if (!listPosition && leavesListSection(to, from)) cloneView('list')
  })

  router.afterEach((to, from, failure) => {
    // After a cancelled navigation, the one that replaced it is still in progress.
    if (isNavigationFailure(failure, NavigationFailureType.cancelled)) return
    // A failed navigation leaves the meta alone, because the user is still on the old page.
    if (!failure) Object.assign(to.meta, { listPosition: state.listPosition, transition: state.transition })
    if (state.noListTransition && from.path === '/') {
      clearTimeout(settling)
      settling = setTimeout(() => (state.noListTransition = undefined), startUpSettles)
    }
    state.transition = undefined
    state.external = undefined
    removeClones('default')
    removeClones('list')
  })

  return state
}
