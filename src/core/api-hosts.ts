import { apiHostsByRegion, developmentDomain } from './deployment'
import { APP_ZOZI_REGEXP, guestEnvByHostStr, literally } from './guest-hosts'
import { persist } from './persist'

export type Region = keyof typeof apiHostsByRegion

export const isRegion = (region: unknown): region is Region => region === 'AU' || region === 'US'

function environmentOf(host: string): string | undefined {
  if (/:60[01]1/.test(host)) return 'development'
  if (host.includes(`.${developmentDomain}`)) return 'trial'
  const app = APP_ZOZI_REGEXP.exec(host)
  return app ? app[1]?.replace('-', '') || 'production' : guestEnvByHostStr(host)
}

/** Each trial build has a server of its own, named like the page. */
function trialHost(region: Region): string {
  const page = new RegExp(String.raw`(?:app|guest)-([a-z]+).*\.${literally(developmentDomain)}`)
  const name = page.exec(window.location.host)?.[1] ?? 'unknown'
  return `api-${name}-${region.toLowerCase()}.${developmentDomain}`
}

export function findApiHost(host: string, region: Region | null): string | undefined {
  const environment = environmentOf(host)
  if (!region || !environment) return undefined
  if (environment === 'trial') return `https://${trialHost(region)}`
  const hosts: Record<string, string | undefined> = apiHostsByRegion[region]
  const found = hosts[environment]
  if (!found) return undefined
  if (environment !== 'development') return `https://${found}`
  // A phone in the same network reaches the developer's machine under its address.
  const pageHost = host.includes('localhost') ? undefined : /\/\/(.+):\d/.exec(host)?.[1]
  return `http://${pageHost ? found.replace('localhost', pageHost) : found}`
}

/** Whether `candidate` is the API host of this page's host in any region. */
export const isApiHostOf = (host: string, candidate: string): boolean =>
  (Object.keys(apiHostsByRegion) as Region[]).some((region) => findApiHost(host, region) === candidate)

/** Whether people of the region can sign in at this page's host. */
export const hasServer = (host: string, region: string): boolean =>
  isRegion(region) && !!findApiHost(host, region)

/** Gives the region of the last visit if it has a server, otherwise the first region that has one. */
export function firstRegion(host: string): Region {
  const stored = persist.getItem<string>('region')
  return [stored, 'AU', 'US'].filter(isRegion).find((region) => hasServer(host, region)) ?? 'AU'
}
