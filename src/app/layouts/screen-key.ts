import type { RouteLocationNormalizedLoaded } from 'vue-router'

const recordParams = ['case_id', 'code', 'integ', 'action', 'mode']

/**
 * Gives the key of a route's screen. Another record or action creates a new screen, another tab of the record
 * does not. So does another section, because a case looks different in the Inbox and in its team.
 */
export function screenKey({ path, params }: RouteLocationNormalizedLoaded): string {
  const ids = Object.entries(params).filter(([name]) => name.endsWith('_uid') || recordParams.includes(name))
  const section = ids.length ? path.split('/')[1] : undefined
  return [section, ...ids.map(([name, id]) => `${name}:${String(id)}`)].join()
}
