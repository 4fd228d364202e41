import type { RouteLocationNormalized } from 'vue-router'
import { loadPatiently } from '@/core/lazy'
import type { Root } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { Prompt } from '../dialogs/prompt'

export interface AppSharedStore {
  /** Whether the screens are rendered: once the first one is known, at the latest 500 ms after mounting. */
  ready: boolean
}

const settleTime = 500

/**
 * Opens links to the app itself without leaving the page: users, teams and organisations as a preview, others
 * as a screen.
 */
function openInApp(root: Root, event: MouseEvent) {
  const link = (event.target as Element).closest('a[href]')
  // Leaves links that open in another tab or window to the browser.
  if (!link || event.defaultPrevented || event.ctrlKey || event.metaKey || event.shiftKey) return
  const { type, path, route } = root.zoziParseURI(link.getAttribute('href')!)
  if (!path) return
  event.preventDefault()
  const { contact_uid, org_uid, team_uid } = (route?.params ?? {}) as Record<string, string>
  const { globalModals } = root
  if (type === 'preview-user') globalModals.profilePreviewUID = contact_uid
  else if (type === 'preview-org') globalModals.orgPreviewUID = org_uid
  else if (type === 'preview-team') globalModals.teamPreviewUID = team_uid
  else void root.$router.push(path)
}

export const appSharedMixin = rootMixin<AppSharedStore>()({
  ofPage: () => ({ ready: false }),

  beforeCreate() {
    this.$prompt = Prompt
  },

  mounted() {
    document.addEventListener('click', (event) => openInApp(this, event))
    setTimeout(() => {
      if (this.$.isUnmounted) return
      this.ready = true
      this.addRootClass('ready')
    }, settleTime)
  },
})

/** Marks the document with the device and the app type, which the styles use. */
function markDocument({ config, isMobile }: Root) {
  const { appType, android, iOS, safari, windows } = config.buildInfo
  const webviewType = android ? 'android' : iOS ? 'ios' : 'browser'
  Object.assign(document.documentElement.dataset, { appType, webviewType })
  const marks = {
    iPad: iOS === 'iPad',
    'safari-desktop': webviewType === 'browser' && safari,
    windows,
    'is-mobile': isMobile,
    'is-desktop': !isMobile,
  }
  for (const [name, isSet] of Object.entries(marks)) document.documentElement.classList.toggle(name, !!isSet)
}

/** Sets up the document of each page. The developers' tools load after the first screen. */
export const createSharedMixin = (loadTools: () => Promise<{ startTools(root: Root): unknown }>) =>
  rootMixin<object>()({
    watch: {
      $route(this: Root, to: RouteLocationNormalized, from: RouteLocationNormalized) {
        // Ignores presses on phones only, because on desktops the menu and the lists stay in place.
        if (this.isMobile && from.matched.length && to.fullPath !== from.fullPath) this.clickGap()
      },
    },

    created() {
      markDocument(this)
    },

    mounted() {
      const start = () => loadPatiently(loadTools).then(({ startTools }) => startTools(this))
      this.when(this, 'initialized', () =>
        setTimeout(() => start().catch((failure) => console.error('No tools:', failure)), settleTime),
      )
    },
  })
