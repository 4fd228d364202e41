import { persist } from '@/core/persist'
import type { Root } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { _metaThemeColor } from '../frame/theme-color'

export type DarkModePreference = 'auto' | 'always' | 'never'

/** Whether the client is dark: the user's choice, or with "auto" the system's. */
export interface DarkModeStore {
  /** Whether the device supports "auto". */
  darkModeSupported: boolean
  /** Null until the session has been restored. */
  darkModePreference: DarkModePreference | null
  /** The choices that can be offered. */
  darkModePreferences: DarkModePreference[]
  isDark: boolean | null
  /** Applies the preference to the page and the bars around it. */
  handleDarkModePreference(): void
  /** Gives the bars of the browser the colour of the page. */
  handleMetaColor(): void
}

const systemIsDark = window.matchMedia('(prefers-color-scheme: dark)')
const androidVersion = Number(/android (\d+)/i.exec(navigator.userAgent)?.[1] ?? Infinity)
const isSupported =
  androidVersion >= 9 && (systemIsDark.matches || window.matchMedia('(prefers-color-scheme: light)').matches)

const preferences: DarkModePreference[] = isSupported ? ['auto', 'always', 'never'] : ['always', 'never']

function defaultPreference({ config }: Root): DarkModePreference {
  const { appType, iOS } = config.buildInfo
  const followsSystem = isSupported && !config.isGuestApp && (appType === 'app' || iOS === 'iPad')
  return followsSystem ? 'auto' : 'never'
}

/** Uses the default if the user has chosen nothing, or something that this device does not support. */
function readPreference(root: Root) {
  const stored = persist.user.getItem<DarkModePreference>('darkMode')
  root.darkModePreference = stored && preferences.includes(stored) ? stored : defaultPreference(root)
}

function start(root: Root) {
  if (root.isMicrosoftTeams) return console.log('ms teams controls theme')
  _metaThemeColor.init()
  root.when(root, 'tierChange', () => root.handleMetaColor())
  if (isSupported) systemIsDark.addEventListener('change', () => root.handleDarkModePreference())

  const read = () => readPreference(root)
  const followOtherTabs = () => persist.user.on('darkMode', read)
  read()
  followOtherTabs()
  root.when(root, 'login-success', () => {
    read()
    followOtherTabs()
  })
  root.when(root, 'logout-complete', read)
}

/** Applies the colour scheme to the phone's system bars and keyboard. */
function dressPhone({ config, isDark, darkModePreference }: Root) {
  const scheme = isDark ? 'dark' : 'light'
  window.phoneShell?.setBars(scheme, config.buildInfo.android ? _metaThemeColor.mobile[scheme] : undefined)
  if (config.buildInfo.iOS) window.phoneShell?.setKeyboard(darkModePreference === 'auto' ? 'default' : scheme)
}

export const darkMode = rootMixin<DarkModeStore>()({
  ofPage: () => ({
    darkModeSupported: isSupported,
    darkModePreference: null,
    darkModePreferences: preferences,
    isDark: null,
  }),

  watch: {
    darkModePreference(preference: DarkModePreference) {
      persist.user.setItem('darkMode', preference)
      this.handleDarkModePreference()
    },
  },

  mounted() {
    if (this.isInitialized) start(this)
    else this.when(this, 'initialized', () => start(this))
  },

  methods: {
    handleDarkModePreference() {
      if (this.isMicrosoftTeams) return
      const before = this.isDark
      const isDark =
        this.darkModePreference === 'always' || (this.darkModePreference === 'auto' && systemIsDark.matches)
      this.isDark = isDark
      if (isDark) this.addRootClass('dark-mode')
      else this.removeRootClass('dark-mode')
      if (this.config.buildInfo.appType === 'app') dressPhone(this)
      this.handleMetaColor()
      if (isDark !== before) this.trigger('colorScheme', { isDark })
    },

    handleMetaColor() {
      _metaThemeColor.setColor(this.isDark ? 'dark' : 'light', this.isMobile ? 'mobile' : 'desktop')
    },
  },
})
