import { computed, readonly, ref } from 'vue'
import type { Config } from './config'
import { apiHostsByRegion, developmentDomain } from './deployment'
import { APP_ZOZI_REGEXP, guestEnvByHostStr, literally } from './guest-hosts'
import { persist } from './persist'

export type Region = keyof typeof apiHostsByRegion
export type Language = 'en' | 'en-us'

/** Each word as the regions spell it; the invisible blanks keep browsers from taking a label for an address field. */
const spellings = {
  org: ['organisation', 'organization'],
  orgs: ['organisations', 'organizations'],
  Org: ['Organisation', 'Organization'],
  Orgs: ['Organisations', 'Organizations'],
  orgZWS: ['organisatio\u200bn', 'organizatio\u200bn'],
  OrgZWS: ['Organisatio\u200bn', 'Organizatio\u200bn'],
  postcode: ['Post Code', 'ZIP Code'],
  postcode_placeholder: ['Subur\u200bb/Postcod\u200be', 'Subur\u200bb/ZIP Cod\u200be'],
  licence_noun: ['licence', 'license'],
  org_mobile: ['anisation', 'anization'],
  mobile: ['mobile', 'cellular'],
  Mobile: ['Mobile', 'Cellular'],
  MobileZWS: ['Mobil\u200be', 'Cellul\u200bar'],
  auth: ['authorised', 'authorized'],
  unauth: ['unauthorised', 'unauthorized'],
  Specialty: ['Speciality', 'Specialty'],
} satisfies Record<string, [en: string, us: string]>

export type Words = Record<keyof typeof spellings, string>

const appRegion = ref<Region | null>('AU')
const apiHost = ref<string>()
const appLang = computed<Language>(() => (appRegion.value === 'US' ? 'en-us' : 'en'))
const i18n = computed(() => {
  const spelling = appLang.value === 'en-us' ? 1 : 0
  return Object.fromEntries(Object.entries(spellings).map(([key, word]) => [key, word[spelling]])) as Words
})

/** The region of the page and its words; they follow every change. */
export const useI18n = () => ({ i18n, appRegion: readonly(appRegion), appLang, apiHost: readonly(apiHost) })

const isRegion = (region: unknown): region is Region => region === 'AU' || region === 'US'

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

function findApiHost(host: string, region: Region | null): string | undefined {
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

/** Whether this page's host may be served by that server, whatever the region. */
export const isApiHostOf = (host: string, candidate: string): boolean =>
  (Object.keys(apiHostsByRegion) as Region[]).some((region) => findApiHost(host, region) === candidate)

/** Whether people of the region can sign in at this page's host. */
export const hasServer = (host: string, region: string): boolean =>
  isRegion(region) && !!findApiHost(host, region)

/** Settles region and API host for the whole page. */
export function useI18nActions(config: Pick<Config, 'host' | 'apiHost' | 'buildInfo'>) {
  if (!config) throw new Error('Requires config object')

  async function setRegion(region?: string | null): Promise<void> {
    appRegion.value = isRegion(region) ? region : null
    const found = findApiHost(config.host, appRegion.value)
    if (!found) console.warn('apiHost not found')
    apiHost.value = config.apiHost = config.buildInfo.apiHost = found ?? 'unknown'
    persist.setItem('region', appRegion.value)
  }

  /** Begins with the region of the last visit, where a signed-in person's session is known, or with one that has a server. */
  async function checkRegion(force = false): Promise<void> {
    if (!force && appRegion.value && apiHost.value) return
    const stored = persist.getItem<string>('region')
    const found = [stored, 'AU', 'US'].find((region) => region && hasServer(config.host, region))
    await setRegion(found ?? 'AU')
  }

  return { setRegion, checkRegion }
}
