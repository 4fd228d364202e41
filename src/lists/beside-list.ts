import type { RouteComponent, RouteMeta, RouteRecordRaw } from 'vue-router'

type Screen = RouteComponent | (() => Promise<RouteComponent>)

/** Gives a function that creates the routes of an area whose list stays beside its screens. */
export const besideList =
  (ListPanel: Screen) =>
  (path: string, name: string | undefined, screen: Screen, meta?: RouteMeta): RouteRecordRaw => ({
    path,
    name,
    components: { default: screen, ListPanel },
    meta,
  })
