import type { NavigationFailure, Router, RouterHistory } from 'vue-router'

/** Where a navigation leads: to no list root, to one, or to one from a page that belongs to it. */
export type ListPosition = boolean | 'enter'

/** How the layouts animate the navigation in progress. */
export interface RouteTransition {
  readonly listPositionPaths: readonly string[]
  /** Lists stand still until the first page has settled. */
  noListTransition?: boolean
  /** "fwd", "bwd", "up" or the name that a route or an address gives. */
  transition?: string
  listPosition: ListPosition
  /** The history moved by a step, not by a push or replace. */
  external?: { direction: string; current: string; from: string }
}

/** The router of the main app. */
export interface AppRouter extends Router {
  /** The names of the routes whose view is never cached. */
  readonly neverKeepAlive: string[]
  readonly customRouteData: RouteTransition
  /** The staff levels that a route asks for, by its name. */
  readonly adminAuths: Record<string, string>
  /** One step back, or to the path when this page was opened directly. */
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
    /** The desktop layout is shown whatever the width. */
    desktopOnly?: boolean
    /** The title of a list section while nothing is open. */
    blankTitle?: string
    /** The staff levels that may open the route, separated by commas. */
    adminAuths?: string
    /** How the page comes in; of the page that is shown, how it came in. */
    transition?: string
    listPosition?: ListPosition
    /** What a demo page shows. */
    types?: string[]
  }
}

declare global {
  /** The history of the main app; its state knows whether there is a page to go back to. */
  var _history: RouterHistory
}
