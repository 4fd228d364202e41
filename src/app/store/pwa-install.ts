import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { dismissForGood, isDismissed } from '@/shared/dismissed-notices'

/** What a browser gives when the page can be installed as an app. */
interface InstallPromptEvent extends Event {
  prompt(): Promise<unknown>
  userChoice: Promise<{ outcome: 'accepted' | 'dismissed' }>
}

/** Installing the client as a desktop app. */
export interface PwaInstallStore {
  /** There while the browser offers to install the app. */
  deferredPWAPrompt: InstallPromptEvent | null
  /** This window is the installed app. */
  isPWA(): boolean
  /** Lets the browser ask whether to install. */
  installPWA(): Promise<void>
}

const request = 'PWA_INSTALL_REQUEST'
const message = 'APP_INSTALL_REQUEST'

/** Notifications open in the window of the installed app. */
async function tellWorker(msgType: 'REGISTER_PREFERRED_CLIENT' | 'UNREGISTER_PREFERRED_CLIENT') {
  const registration = await navigator.serviceWorker?.ready
  registration?.active?.postMessage({ msgType })
}

function rememberInstalled(root: MainRoot) {
  root.removeSystemMessage(message)
  if (root.userObj.token && root.userAttr.pwa !== 'installed') void root.userAttrAdd('pwa', 'installed')
}

/** Whoever has said no is not asked again; before anybody has signed in that is not known. */
function suggest(root: MainRoot) {
  if (!root.deferredPWAPrompt || !root.userObj.token || isDismissed(request)) return
  root.addSystemMessage({
    key: message,
    level: 'NORMAL',
    icon: 'icon-alert',
    text: 'Zozi works best as a Desktop App. Install with 1 click now',
    action: [
      {
        text: 'Dismiss',
        class: 'subtle-action',
        onClick(done) {
          dismissForGood(request)
          done()
        },
      },
      {
        text: 'Install',
        onClick: () => void root.installPWA(),
      },
    ],
  })
}

/** The browser takes this window for an ordinary page. */
function offer(root: MainRoot, event: InstallPromptEvent) {
  event.preventDefault()
  root.deferredPWAPrompt = event
  void tellWorker('UNREGISTER_PREFERRED_CLIENT')
  if (root.userAttr.pwa) void root.userAttrRemove('pwa')
  suggest(root)
}

export const pwaInstallMixin = rootMixin<PwaInstallStore, MainRoot>()({
  data: () => ({ deferredPWAPrompt: null }),

  created() {
    window.addEventListener('beforeinstallprompt', (event) => offer(this, event as InstallPromptEvent))
    window.addEventListener('appinstalled', () => rememberInstalled(this))
    this.when(this, 'login-success', () => suggest(this))
    if (!this.isPWA()) return
    void tellWorker('REGISTER_PREFERRED_CLIENT')
    this.when(this, 'user-obj-ready', () => rememberInstalled(this))
  },

  methods: {
    isPWA: () => ['standalone', 'minimal-ui'].some((mode) => matchMedia(`(display-mode: ${mode})`).matches),

    async installPWA() {
      dismissForGood(request)
      this.removeSystemMessage(message)
      const event = this.deferredPWAPrompt
      await event?.prompt()
      // It can be used once.
      this.deferredPWAPrompt = null
    },
  },
})
