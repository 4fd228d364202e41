/**
 * Everything that differs between installations, each with a default that
 * works on one machine. An installation sets VITE_ZOZI_<NAME> in the
 * environment of the build; lists are separated by commas.
 */

const environment = import.meta.env as Record<string, string | undefined>

// @__NO_SIDE_EFFECTS__
const setting = (name: string, fallback: string): string => environment[`VITE_ZOZI_${name}`] || fallback

// @__NO_SIDE_EFFECTS__
const list = (name: string, fallback = ''): string[] =>
  setting(name, fallback)
    .split(',')
    .map((entry) => entry.trim())
    .filter(Boolean)

/** APP_TYPE: "web" for browsers, "app" for the build inside the phone shell. */
export const appType = setting('APP_TYPE', 'web') === 'app' ? 'app' : 'web'

/** DOMAIN: serves the main app at app.<domain> and app-staging.<domain>, the guest app at guest.<domain>. */
export const productDomain = setting('DOMAIN', 'zozi.example')

/** DEVELOPMENT_DOMAIN: the domain under which builds are tried out. */
export const developmentDomain = setting('DEVELOPMENT_DOMAIN', 'zozi-dev.example')

/** APP_ORIGIN: scheme and host of the production app. */
export const appOrigin = setting('APP_ORIGIN', `https://app.${productDomain}`)

/** PRODUCTION_HOSTS: hosts of the app and guest pages for production, preproduction and the demo. */
export const productionHosts = list(
  'PRODUCTION_HOSTS',
  ['', '-preproduction', '-demo'].map((of) => `app${of}.${productDomain},guest${of}.${productDomain}`).join(),
)

/**
 * API_AU_PRODUCTION, API_US_STAGING and so on: the host that answers a region's requests. If only the other
 * region's host is set, this region has none.
 */
const apiHosts = (region: 'AU' | 'US') => {
  const other = region === 'AU' ? 'US' : 'AU'
  const host = (name: string, fallback: string) =>
    setting(`API_${region}_${name}`, setting(`API_${other}_${name}`, '') ? '' : fallback)
  const prefix = `api-${region.toLowerCase()}`
  return {
    production: host('PRODUCTION', `${prefix}.${productDomain}`),
    staging: host('STAGING', `${prefix}-staging.${productDomain}`),
    preproduction: host('PREPRODUCTION', `${prefix}-preproduction.${productDomain}`),
    demo: '',
    development: host('DEVELOPMENT', `localhost:${region === 'AU' ? 6021 : 7021}`),
  }
}

export const apiHostsByRegion = { AU: apiHosts('AU'), US: apiHosts('US') }

/** GUEST_ALIASES_PRODUCTION, GUEST_ALIASES_STAGING and so on: hosts of customers that serve the guest app. */
export const guestAliases = {
  production: list('GUEST_ALIASES_PRODUCTION'),
  staging: list('GUEST_ALIASES_STAGING'),
  demo: list('GUEST_ALIASES_DEMO'),
  preproduction: list('GUEST_ALIASES_PREPRODUCTION'),
  development: list('GUEST_ALIASES_DEVELOPMENT', 'clinic.localhost:6011'),
}

/** SUPPORT_EMAIL: the address that the app gives for help. */
export const supportEmail = setting('SUPPORT_EMAIL', `support@${productDomain}`)

/** REGISTER_AU, REGISTER_US: sites where health professionals look up their registration number. */
export const licenceRegisters = {
  AU: `${setting('REGISTER_AU', 'https://www.ahpra.gov.au')}/Registration/Registers-of-Practitioners.aspx`,
  US: `${setting('REGISTER_US', 'https://npiregistry.cms.hhs.gov')}/search`,
}

/** PRODUCT_SITE: the web site that describes the product. */
export const productSite = setting('PRODUCT_SITE', `https://www.${productDomain}`)

/** HELP_SITE: the web site with the help pages. */
export const helpSite = setting('HELP_SITE', `${productSite}/help`)

/** URL_DEMO, URL_PATIENT_HELP: where guests book a demonstration, and where patients find help. */
export const demoPage = setting('URL_DEMO', `${productSite}/demo`)
export const patientHelpPage = setting('URL_PATIENT_HELP', `${helpSite}/patients`)

/** CONTACT_EMAIL: the address to which patients write to stop receiving messages. */
export const contactEmail = setting('CONTACT_EMAIL', `contact@${productDomain}`)

/** STAFF_DOMAIN: the mail domain of the operator's staff. */
export const staffDomain = setting('STAFF_DOMAIN', productDomain)

/**
 * PROMO_VIDEO, PRESENTATION_VIDEO: the silent video beside the sign-in form, and the one behind "Learn more".
 * Both are optional. Each is an address without its extension: .webm and .mp4, and .jpg for the poster.
 */
export const promoVideo = setting('PROMO_VIDEO', '')
export const presentationVideo = setting('PRESENTATION_VIDEO', '')

/**
 * URL_TERMS, URL_PRIVACY, URL_US_TERMS, URL_US_PRIVACY, URL_RELEASE_NOTES, URL_PDF_HELP: pages that the app
 * links to.
 */
export const externalUrls = {
  terms: setting('URL_TERMS', `${productSite}/terms`),
  privacy: setting('URL_PRIVACY', `${productSite}/privacy`),
  USTerms: setting('URL_US_TERMS', `${productSite}/us/terms`),
  USPrivacy: setting('URL_US_PRIVACY', `${productSite}/us/privacy`),
  releaseNotes: setting('URL_RELEASE_NOTES', `${productSite}/release-notes`),
  pdfHelp: setting('URL_PDF_HELP', `${helpSite}/pdf`),
}

/** URL_IOS_STORE, URL_ANDROID_STORE, URL_DESKTOP_APP: where users get the app. */
export const storeLinks = {
  IOS_STORE: setting('URL_IOS_STORE', `${productSite}/ios`),
  ANDROID_STORE: setting('URL_ANDROID_STORE', `${productSite}/android`),
  DESKTOP_APP: setting('URL_DESKTOP_APP', `${productSite}/desktop`),
}

/** IMAGE_VIEWER: scheme and host of the NilRead viewer, to which patient cards link. */
export const imageViewer = setting('IMAGE_VIEWER', `https://nilread.${productDomain}`)

/** PUSH_KEY: the server's public key for web push, 87 characters of base64url. */
export const pushKey = setting(
  'PUSH_KEY',
  'BMI6shFP0ifWQ5Li_quxRIUxNRGpF6rXx8ON_gJFUH29kbMvzi-qgFkm8QrbvfDj3V7oP7R9uzGjX_yj7MW67Tw',
)

/**
 * STUN, TURN: servers that connect video calls from one network to another, such as
 * "stun:turn.hospital.example" and "turns:turn.hospital.example:443". TURN_USER, TURN_PASSWORD: the login of
 * the TURN servers, unless the server sends one with each call. Every visitor of the app can read them.
 */
const stunServers = list('STUN')
const turnServers = list('TURN')
export const iceServers: RTCIceServer[] = [
  ...(stunServers.length ? [{ urls: stunServers }] : []),
  ...(turnServers.length
    ? [{ urls: turnServers, username: setting('TURN_USER', ''), credential: setting('TURN_PASSWORD', '') }]
    : []),
]
