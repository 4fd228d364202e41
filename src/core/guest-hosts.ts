import { guestAliases, productDomain } from './deployment'

/** Recognises the hosts of the guest app. The service worker uses this file too, so it needs no page. */

export type GuestEnvironment = keyof typeof guestAliases

const environments: GuestEnvironment[] = ['production', 'staging', 'demo', 'preproduction', 'development']

export const GUEST_HOST_CONFIG = Object.fromEntries(
  environments.map((environment) => [environment, guestAliases[environment].map((domain) => ({ domain }))]),
) as Record<GuestEnvironment, { domain: string }[]>

const address = String.raw`\d{1,3}(?:\.\d{1,3}){3}`
export const literally = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, String.raw`\$&`)

export const GUEST_ZOZI_REGEXP = new RegExp(
  String.raw`(?:${address}|localhost):6011|guest[^.]*\.${literally(productDomain)}`,
)

/** Captures what stands between "app" and the domain: "-staging". */
export const APP_ZOZI_REGEXP = new RegExp(
  String.raw`(?:${address}|localhost):6001|app(.*)\.${literally(productDomain)}`,
)

/** The URL of an address or of a bare host. */
export function urlFromStr(text: string): Partial<URL> {
  for (const candidate of [text, `https://${text}`]) {
    try {
      const url = new URL(candidate)
      if (url.host) return url
    } catch {
      // Tries the next form of the address.
    }
  }
  return {}
}

export function guestLocationStrType(text: string, aliases: string[] = []): 'zozi' | 'alias' | undefined {
  const { host } = urlFromStr(text)
  if (!host) return undefined
  if (GUEST_ZOZI_REGEXP.test(host)) return 'zozi'
  return aliases.includes(host) ? 'alias' : undefined
}

export const isGuestLocationStr = (text: string, aliases?: string[]): boolean =>
  !!guestLocationStrType(text, aliases)

export const guestAliasesByEnv = (environment?: GuestEnvironment): string[] =>
  environment ? (GUEST_HOST_CONFIG[environment] ?? []).map(({ domain }) => domain) : []

export function guestEnvByHostStr(text: string): GuestEnvironment | undefined {
  const { host } = urlFromStr(text)
  if (!host) return undefined
  if (GUEST_ZOZI_REGEXP.test(host)) {
    if (host.includes(':6011')) return 'development'
    if (host === `guest.${productDomain}`) return 'production'
    const named = environments.find((environment) => host === `guest-${environment}.${productDomain}`)
    if (named) return named
  }
  return environments.find((environment) => guestAliasesByEnv(environment).includes(host))
}
