import type { NavigationFailure, Router, RouterHistory } from 'vue-router'

/** Whether a navigation leads to the root of a list; "enter" if it comes from a page that is none. */
export type ListPosition = boolean | 'enter'

/** How the layouts animate the navigation in progress. */
export interface RouteTransition {
  readonly listPositionPaths: readonly string[]
  /** Switches off the transitions of lists until the first page has settled. */
  noListTransition?: boolean
  /** "fwd", "bwd", "up" or the name that a route or an address gives. */
  transition?: string
  listPosition: ListPosition
  /** Set when the user goes back or forward in the history. */
  external?: { direction: string; current: string; from: string }
}

/** The router of the main app. */
export interface AppRouter extends Router {
  /** The names of the routes whose view is never cached. */
  readonly neverKeepAlive: string[]
  readonly customRouteData: RouteTransition
  /** The staff levels that a route asks for, by its name. */
  readonly adminAuths: Record<string, string>
  /** Goes one step back, or to the path if this page was opened directly. */
  back(path?: string, method?: 'push' | 'replace'): Promise<NavigationFailure | void | undefined> | void
  /** Leaves the page for good: it is dropped from the history, and the entry before it becomes the path. */
  remove(path: string): Promise<void>
}

declare module 'vue-router' {
  interface RouteMeta {
    /** The route can be shown without a signed-in user. */
    noLoginRequired?: boolean
    neverKeepAlive?: boolean
    /** The route stays reachable in a phone's browser. */
    phoneWebAllowed?: boolean
    disableGlobalSearch?: boolean
    /** Shows the desktop layout at any width. */
    desktopOnly?: boolean
    /** The title of a list section while nothing is open. */
    blankTitle?: string
    /** The staff levels that may open the route, separated by commas. */
    adminAuths?: string
    /** The transition with which the page enters or has entered. */
    transition?: string
    listPosition?: ListPosition
    /** What a demo page shows. */
    types?: string[]
  }
}

declare global {
  /** The history of the main app. Its state tells whether there is a page to go back to. */
  var _history: RouterHistory
}
