import type { RouteLocationResolved } from 'vue-router'
import { addRootClass, clickGap, removeRootClass } from '../document-root'
import { perRoot } from '../per-root'
import { rootMixin } from '../root-mixin'

export type FaviconKind = 'default' | 'alert' | 'blink' | 'detect' | 'blink:start' | 'blink:cancel'

/** A link as the client treats it: the preview kinds open beside the screen that is shown. */
export interface ZoziURI {
  type: 'external' | 'internal' | 'preview-user' | 'preview-org' | 'preview-team'
  /** The path inside the client, of links into it. */
  path?: string
  route?: RouteLocationResolved
  href: string
}

/** Screen tier, focus, title and favicon. */
export interface WindowStore {
  /** Width and height in pixels. */
  screenRes: [width: number, height: number]
  /** The page is visible and focused. */
  browserFocus: boolean
  supportsDeviceCamera: boolean
  /** The on-screen keyboard of a phone. */
  keyboardVisible: boolean
  keyboardHeight: number
  /** The current route asks for the desktop layout whatever the width. */
  desktopOnly: boolean
  /** Exactly one of the two tiers holds at any time. */
  isMobile: boolean
  isDesktop: boolean

  addRootClass(...names: string[]): void
  removeRootClass(...names: string[]): void
  /** Blocks pointer input on the whole page for a while. */
  clickGap(milliseconds?: number): void
  setMetaFavicon(kind?: FaviconKind): void
  /** Sets the screen's own part of the window title. */
  setMetaTitle(title?: string): void
  zoziParseURI(link?: string): ZoziURI
}

const faviconSources = {
  default: '/icons/favicon-dull.ico',
  alert: '/icons/favicon.ico',
  blink: '/icons/favicon-blink.ico',
}

const blinkStep = 300
const blinkSteps = 6

const stateOf = perRoot(() => ({
  listening: new AbortController(),
  blinking: undefined as ReturnType<typeof setInterval> | undefined,
  titleSuffix: '',
}))

function faviconElement(): HTMLLinkElement {
  const known = document.querySelector<HTMLLinkElement>('link[rel~="icon"]')
  if (known) return known
  const link = document.createElement('link')
  link.rel = 'icon'
  document.head.append(link)
  return link
}

/** Pages about one record, shown beside the screen: the route parameter that ends their path. */
const previews = [
  ['team_uid', 'preview-team'],
  ['org_uid', 'preview-org'],
  ['contact_uid', 'preview-user'],
] as const

const withoutCount = (title: string) => title.replace(/\(\d+\)/g, '').replace(/\s+/g, ' ')

/** What follows the app's own address in a link into the client; nothing for other links. */
function restOfInternalLink(link: string, host: string): string | undefined {
  if (link.startsWith('#/')) return link
  const rest = host && link.startsWith(host) ? link.slice(host.length) : undefined
  // The host must end here: "https://app.example" also begins "https://app.example.net".
  return rest !== undefined && /^($|[/?#])/.test(rest) ? rest : undefined
}

export const windowState = rootMixin<WindowStore>()({
  ofPage: () => ({
    screenRes: [0, 0],
    browserFocus: !document.hidden,
    supportsDeviceCamera: false,
    keyboardVisible: false,
    keyboardHeight: 0,
    desktopOnly: false,
  }),

  computed: {
    isMobile() {
      return !this.desktopOnly && this.screenRes[0] < 721
    },
    isDesktop() {
      return !this.isMobile
    },
  },

  watch: {
    '$route.fullPath': {
      immediate: true,
      handler() {
        this.desktopOnly = !!this.$route?.meta.desktopOnly
      },
    },

    browserFocus(isFocused: boolean) {
      this.trigger('browser-focus', isFocused)
      if (isFocused && !this.unreadNotifyNumber) this.setMetaFavicon('default')
    },

    isMobile(isMobile: boolean) {
      const [tier, other] = isMobile ? (['mobile', 'desktop'] as const) : (['desktop', 'mobile'] as const)
      removeRootClass(`is-${other}`)
      addRootClass(`is-${tier}`)
      this.trigger('tierChange', tier)
    },
  },

  created() {
    const { signal } = stateOf(this).listening
    const measure = () => {
      this.screenRes = [window.innerWidth, window.innerHeight]
    }
    const focus = (isFocused: boolean) => () => {
      this.browserFocus = isFocused
    }
    measure()
    this.setMetaFavicon('default')
    window.addEventListener('resize', measure, { signal })
    window.addEventListener('focus', focus(true), { signal })
    window.addEventListener('blur', focus(false), { signal })
    document.addEventListener('visibilitychange', () => (this.browserFocus = !document.hidden), { signal })

    this.when(this, 'unread-notifications', (unread) => {
      this.setMetaFavicon('blink:cancel')
      const title = withoutCount(document.title).trim()
      document.title = unread > 0 ? `(${unread}) ${title}` : title
      // Removes numbers from the screen's own part too, so that `setMetaTitle` still finds it in the title.
      const state = stateOf(this)
      state.titleSuffix = withoutCount(state.titleSuffix).trimEnd()
      this.setMetaFavicon(unread > 0 ? 'blink:start' : 'default')
    })
  },

  unmounted() {
    const { listening, blinking } = stateOf(this)
    listening.abort()
    clearInterval(blinking)
  },

  methods: {
    addRootClass,
    removeRootClass,
    clickGap,

    setMetaFavicon(kind = 'default') {
      if (this.config.buildInfo.safari) return
      const state = stateOf(this)
      if (kind === 'blink:start') {
        let step = 0
        clearInterval(state.blinking)
        state.blinking = setInterval(() => {
          step += 1
          this.setMetaFavicon(step % 2 ? 'blink' : 'alert')
          if (step === blinkSteps) this.setMetaFavicon('blink:cancel')
        }, blinkStep)
      } else if (kind === 'blink:cancel') {
        clearInterval(state.blinking)
        this.setMetaFavicon('detect')
      } else {
        const shown = kind === 'detect' ? (this.unreadNotifyNumber > 0 ? 'alert' : 'default') : kind
        faviconElement().href = faviconSources[shown]
      }
    },

    setMetaTitle(title = '') {
      const state = stateOf(this)
      const own = title.trim().replace(/\s+/g, ' ')
      const suffix = own && ` › ${own}`
      document.title = document.title.replace(state.titleSuffix, '') + suffix
      state.titleSuffix = suffix
    },

    zoziParseURI(link = '') {
      const rest = restOfInternalLink(link, this.config.host)
      if (rest === undefined) return { type: 'external', href: link }
      const path = rest.replace(/^\/?#\//, '/').replace(/^\/*/, '/')
      if (!/^\/(contacts|profile|orgs|teams)/.test(path)) return { type: 'internal', path, href: link }

      const route = this.$router.resolve(path)
      const isPreview = ([param]: (typeof previews)[number]) => {
        const uid = route.params[param]
        return typeof uid === 'string' && uid && path.endsWith(uid)
      }
      const type = (route.path !== '/' && previews.find(isPreview)?.[1]) || 'internal'
      return { type, path, route, href: link }
    },
  },
})
