import type { RouteLocationNormalized } from 'vue-router'
import { loadPatiently } from '@/core/lazy'
import type { Root } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { Prompt } from '../dialogs/prompt'

export interface AppSharedStore {
  /** The screens are drawn: as soon as it is known which ones, at the latest when the page has settled. */
  ready: boolean
}

const settleTime = 500

/** A link to the app itself stays in the app: a person, team or organisation opens beside the screen that is shown. */
function openInApp(root: Root, event: MouseEvent) {
  const link = (event.target as Element).closest('a[href]')
  // Other tabs and windows are the browser's.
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

/** Tells the styles what the page runs on. */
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

/** What every page of the client does with its document. The first screen goes before the developers' tools. */
export const createSharedMixin = (loadTools: () => Promise<{ startTools(root: Root): unknown }>) =>
  rootMixin<object>()({
    watch: {
      $route(this: Root, to: RouteLocationNormalized, from: RouteLocationNormalized) {
        // On desktops only the screens that come are held: menu and lists stay where they are.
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
