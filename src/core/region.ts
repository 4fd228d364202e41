import { computed, readonly, ref } from 'vue'
import type { Region } from './api-hosts'
import { findApiHost, firstRegion, isRegion } from './api-hosts'
import type { Config } from './config'
import { persist } from './persist'

export type Language = 'en' | 'en-us'

/** Words that differ by region. Zero-width spaces keep browsers from seeing an address field. */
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

/** Gives the region of the page and its words, which follow every change. */
export const useI18n = () => ({ i18n, appRegion: readonly(appRegion), appLang, apiHost: readonly(apiHost) })

/** Stores the region for the next page. */
export const keepRegion = (): void => void persist.setItem('region', appRegion.value)

/** Gives the functions that set region and API host for the whole page. */
export function useI18nActions(config: Pick<Config, 'host' | 'apiHost' | 'buildInfo'>) {
  if (!config) throw new Error('Requires config object')

  async function setRegion(region?: string | null): Promise<void> {
    appRegion.value = isRegion(region) ? region : null
    const found = findApiHost(config.host, appRegion.value)
    if (!found) console.warn('apiHost not found')
    apiHost.value = config.apiHost = config.buildInfo.apiHost = found ?? 'unknown'
    keepRegion()
  }

  async function checkRegion(force = false): Promise<void> {
    if (force || !appRegion.value || !apiHost.value) await setRegion(firstRegion(config.host))
  }

  return { setRegion, checkRegion }
}
