import { appOrigin, appType, developmentDomain, productDomain, productionHosts } from './deployment'
import { guestAliasesByEnv, urlFromStr } from './guest-hosts'
import { persist } from './persist'

/** The running build and the device that it runs on. */
export interface BuildInfo {
  /** "app" runs inside the phone shell. */
  appType: 'app' | 'web'
  /** The origin of the production app. */
  staticHost: string
  /** The origin that the client was served from. */
  actualHost: string
  /** The app host that the client works against. */
  host: string
  /** Set once the region is known. */
  apiHost?: string
  hash: string
  /** Epoch milliseconds. Differs between two builds of the same source with different settings. */
  builtAt: number
  readonly date: string
  windows: boolean
  maxTouchPoints: number
  isProdHost: boolean
  android: 'mobile' | 'tablet' | false
  iOS: 'iPhone' | 'iPad' | false
  safari: boolean
  isIE11: boolean
  /** A phone that shows the browser build; depends on the width of the window. */
  readonly isPhoneWebApp: boolean
}

/** Whether the host belongs to production, preproduction or the demo. */
export function isProdHost(text: string): boolean {
  const { host } = urlFromStr(text)
  if (!host) return false
  const aliases = (['production', 'preproduction', 'demo'] as const).flatMap(guestAliasesByEnv)
  return [...productionHosts, ...aliases].includes(host)
}

export const isUnknownHost = (text: string): boolean =>
  !isProdHost(text) &&
  ![`.${productDomain}`, `.${developmentDomain}`, '6001', '6011'].some((ending) => text.endsWith(ending))

const { userAgent, platform, maxTouchPoints } = navigator
const isWindows = userAgent.toLowerCase().includes('windows nt')

function iOSDevice(): BuildInfo['iOS'] {
  if (isWindows) return false
  const named = userAgent.includes('iPhone') ? 'iPhone' : 'iPad'
  // An iPad that requests desktop pages reports the platform of a Mac, but a Mac has no touch screen.
  const isTouched = maxTouchPoints > 2
  if (isTouched && ['iPad', 'MacIntel', 'MacPPC', 'Mac68K'].includes(platform)) return named
  if (/iPhone|iPad/.test(userAgent)) return named
  return isTouched && userAgent.includes('Safari') && !userAgent.includes('Android') ? 'iPad' : false
}

function androidDevice(): BuildInfo['android'] {
  if (!userAgent.includes('Android')) return false
  return /mobile/i.test(userAgent) ? 'mobile' : 'tablet'
}

/** Replaces the ports of the phone shell in development (8100 and 8101) by the port of the app. */
const withoutShellPort = (host: string) => (/810[01]$/.test(host) ? host.replace(/:810[01]/, ':6001') : host)

const isTopWindow = window.top === window.self
const servedFrom = appType === 'app' ? appOrigin : window.location.origin
const forcedHost = isTopWindow ? persist.getItem<string>('qe:forceHost') : null
const host = withoutShellPort(forcedHost || servedFrom)

export const buildInfo: BuildInfo = {
  appType,
  staticHost: appOrigin,
  actualHost: withoutShellPort(servedFrom),
  host,
  hash: __BUILD_HASH__,
  builtAt: __BUILD_TIME__,
  windows: isWindows,
  maxTouchPoints,
  isProdHost: isProdHost(host),
  android: androidDevice(),
  iOS: iOSDevice(),
  safari: /^((?!chrome|android).)*safari/i.test(userAgent),
  isIE11: 'MSInputMethodContext' in window && 'documentMode' in document,

  // Formatted on demand, because the first date that a page formats takes 30 ms.
  get date() {
    const builtAt = new Date(__BUILD_TIME__)
    return `${builtAt.toLocaleDateString('sv')} "${__BUILD_TIME__}" ${builtAt.toTimeString()}`
  },

  get isPhoneWebApp() {
    if (persist.getItem('qe:dangerAllowPhoneWebApp') && !isProdHost(window.location.host)) return false
    const isPhone = this.iOS === 'iPhone' || this.android === 'mobile'
    return isPhone && this.appType === 'web' && window.innerWidth < 721
  },
}
