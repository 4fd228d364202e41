import { appOrigin, productDomain } from '@/core/deployment'
import { guestEnvByHostStr } from '@/core/guest-hosts'

/** Gives the origin of the main app in the same environment. */
export function mainAppHostOf(guestHost: string): string {
  const environment = guestEnvByHostStr(guestHost)
  if (environment === 'development') return guestHost.replace('6011', '6001')
  return !environment || environment === 'production'
    ? appOrigin
    : `https://app-${environment}.${productDomain}`
}
