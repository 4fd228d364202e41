import type { KeyboardHandlers, PhoneShell } from '@/core/phone-shell'
import type { MainRoot } from '@/core/root'
import { handleAppUrlOpen } from './app-url'
import { shakeDetector } from './shake'

/** Keeps the page above the keyboard, and the focused field in view. */
function keyboardHandlers(root: MainRoot, { platform }: PhoneShell): KeyboardHandlers {
  const { style } = document.body
  let fullHeight: number | undefined
  let transition = root.mobileNavStore.transition

  function show(height: number) {
    // On iOS the page keeps its size behind the keyboard.
    if (platform === 'ios') style.height = `${(fullHeight ??= window.innerHeight) - height}px`
    root.keyboardHeight = height
    root.keyboardVisible = true
  }
  function hide() {
    root.keyboardVisible = false
    root.keyboardHeight = 0
  }

  return {
    willShow: show,
    didShow(height) {
      show(height)
      setTimeout(() => {
        const field = document.activeElement
        if (!field || field.classList.contains('chat-input__field')) return
        if (field.getBoundingClientRect().bottom > window.innerHeight)
          field.scrollIntoView({ behavior: 'smooth', block: 'center' })
      }, 20)
    },
    willHide() {
      transition = root.mobileNavStore.transition
      root.mobileNavStore.transition = true
      style.height = ''
      hide()
    },
    didHide() {
      fullHeight = undefined
      root.mobileNavStore.transition = transition
      hide()
    },
  }
}

/** Offers a reload when the user shakes the phone, because the app has no button for it. */
function offerReload(root: MainRoot, { watchMovement }: PhoneShell) {
  const detect = shakeDetector(() =>
    root.addSystemMessage({
      key: 'RELOAD_APP',
      level: 'NORMAL',
      text: 'Reload App?',
      action: [
        { text: 'No', onClick: (done) => done() },
        { text: 'Yes', onClick: () => window.location.reload() },
      ],
    }),
  )
  watchMovement?.(detect)
}

/** Connects the root with the phone. */
export function setupNativeApp(root: MainRoot, shell: PhoneShell): void {
  root.supportsDeviceCamera = true
  shell.appInfo().then(
    (info) => (root.deviceAppInfo = info),
    (failure) => console.warn('The app does not tell its version', failure),
  )
  shell.onUrlOpen((url) => void handleAppUrlOpen(url, root))
  void shell.followKeyboard(keyboardHandlers(root, shell))
  offerReload(root, shell)
}
