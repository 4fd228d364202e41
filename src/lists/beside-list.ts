import type { RouteComponent, RouteMeta, RouteRecordRaw } from 'vue-router'
import { loadMoreIcons } from '@/shared/frame/more-icons'

type Loader = () => Promise<RouteComponent>
type Screen = RouteComponent | Loader

const isLoader = (screen: Screen): screen is Loader => typeof screen === 'function'

/** The first load has the icons of the conversations only; those of every other list come beside its script. */
const withIcons =
  (load: Loader): Loader =>
  () => {
    loadMoreIcons()
    return load()
  }

/** Makes the routes of an area whose screens have its list beside them. */
export const besideList =
  (ListPanel: Screen) =>
  (path: string, name: string | undefined, screen: Screen, meta?: RouteMeta): RouteRecordRaw => ({
    path,
    name,
    components: { default: screen, ListPanel: isLoader(ListPanel) ? withIcons(ListPanel) : ListPanel },
    meta,
  })
