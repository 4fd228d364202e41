import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { dismissForGood, suggest } from '@/shared/frame/notifications/dismissed-notices'
import { tellServiceWorker } from '@/shared/frame/notifications/service-worker-messages'

/** The event with which a browser offers to install the page as an app. */
interface InstallPromptEvent extends Event {
  prompt(): Promise<unknown>
  userChoice: Promise<{ outcome: 'accepted' | 'dismissed' }>
}

/** Installing the client as a desktop app. */
export interface PwaInstallStore {
  /** Set while the browser offers to install the app. */
  deferredPWAPrompt: InstallPromptEvent | null
  /** Whether this window is the installed app. */
  isPWA(): boolean
  /** Lets the browser ask whether to install. */
  installPWA(): Promise<void>
}

const request = 'PWA_INSTALL_REQUEST'
const message = 'APP_INSTALL_REQUEST'

function rememberInstalled(root: MainRoot) {
  root.removeSystemMessage(message)
  if (root.userObj.token && root.userAttr.pwa !== 'installed') void root.userAttrAdd('pwa', 'installed')
}

/** Suggests the installation to a signed-in user, because a refusal is stored for each user. */
function suggestInstalling(root: MainRoot) {
  if (!root.deferredPWAPrompt || !root.userObj.token) return
  suggest(root, {
    notice: request,
    key: message,
    text: 'Zozi works best as a Desktop App. Install with 1 click now',
    accept: 'Install',
    onAccept: () => root.installPWA(),
  })
}

/** Handles the browser's offer to install, which also means that the app is not installed. */
function offer(root: MainRoot, event: InstallPromptEvent) {
  event.preventDefault()
  root.deferredPWAPrompt = event
  void tellServiceWorker('UNREGISTER_PREFERRED_CLIENT')
  if (root.userAttr.pwa) void root.userAttrRemove('pwa')
  suggestInstalling(root)
}

export const pwaInstallMixin = rootMixin<PwaInstallStore, MainRoot>()({
  ofPage: () => ({ deferredPWAPrompt: null }),

  created() {
    window.addEventListener('beforeinstallprompt', (event) => offer(this, event as InstallPromptEvent))
    window.addEventListener('appinstalled', () => rememberInstalled(this))
    this.when(this, 'login-success', () => suggestInstalling(this))
    if (!this.isPWA()) return
    // Notifications open in the window of the installed app.
    void tellServiceWorker('REGISTER_PREFERRED_CLIENT')
    this.when(this, 'user-obj-ready', () => rememberInstalled(this))
  },

  methods: {
    isPWA: () => ['standalone', 'minimal-ui'].some((mode) => matchMedia(`(display-mode: ${mode})`).matches),

    async installPWA() {
      dismissForGood(request)
      this.removeSystemMessage(message)
      const event = this.deferredPWAPrompt
      await event?.prompt()
      // The event can be used only once.
      this.deferredPWAPrompt = null
    },
  },
})
