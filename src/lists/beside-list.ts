import type { RouteComponent, RouteMeta, RouteRecordRaw } from 'vue-router'

type Screen = RouteComponent | (() => Promise<RouteComponent>)

/** Makes the routes of an area whose screens have its list beside them. */
export const besideList =
  (ListPanel: Screen) =>
  (path: string, name: string | undefined, screen: Screen, meta?: RouteMeta): RouteRecordRaw => ({
    path,
    name,
    components: { default: screen, ListPanel },
    meta,
  })
