import type { RouteLocationNormalizedLoaded } from 'vue-router'

const recordParams = ['case_id', 'code', 'integ', 'action', 'mode']

/**
 * A screen serves one record for life: another record, or another thing to do with it, brings another screen;
 * another tab of it does not. Nor does a screen move to another section: a case has other surroundings in the
 * Inbox than in its team.
 */
export function screenKey({ path, params }: RouteLocationNormalizedLoaded): string {
  const ids = Object.entries(params).filter(([name]) => name.endsWith('_uid') || recordParams.includes(name))
  const section = ids.length ? path.split('/')[1] : undefined
  return [section, ...ids.map(([name, id]) => `${name}:${String(id)}`)].join()
}
