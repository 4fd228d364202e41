import type { RouteLocationNormalizedLoaded } from 'vue-router'

const recordParams = ['case_id', 'code', 'integ', 'action', 'mode']

/**
 * A screen serves one record for life: another record, or another thing to do with it, brings another screen;
 * another tab of it does not.
 */
export function screenKey({ params }: RouteLocationNormalizedLoaded): string {
  const ids = Object.entries(params).filter(([name]) => name.endsWith('_uid') || recordParams.includes(name))
  return ids.map(([name, id]) => `${name}:${String(id)}`).join()
}
