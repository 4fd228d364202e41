import type { Root } from '@/core/root'
import type { PushTarget } from '../push-target'
import { openTarget } from './open-target'

/** The service worker shows notifications while no page is open; the pages tell it for whom. */
async function tellWorker(msgType: string, value?: unknown) {
  const { active } = await navigator.serviceWorker.ready
  active?.postMessage({ msgType, value })
}

/** Has the server send this person's notifications to this browser, if that is allowed. */
export async function subscribeToPushService(root: Root): Promise<void> {
  if (!root.isWebPushCompatible || Notification.permission !== 'granted' || !root.userObj.token) return
  try {
    const { pushManager } = await navigator.serviceWorker.ready
    const subscription =
      (await pushManager.getSubscription()) ??
      (await pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: root.config.pushKey }))
    await root.pushRegister({ push_subscription: subscription.toJSON() })
  } catch (error) {
    console.error('Service Worker registration error: ', error)
  }
}

export function followWebPush(root: Root): void {
  const tellUser = () => tellWorker('REGISTER_CURRENT_USER', root.userObj.user_uid)
  const begin = () => {
    void tellUser()
    void subscribeToPushService(root)
  }
  root.when(root, 'login-success', begin)
  root.when(root, 'logout-complete', tellUser)
  root.when(root, 'browser-focus', (hasFocus) => hasFocus && tellWorker('RESET_UNREAD_PUSHS'))
  root.when(root, 'unread-notifications', (count) => tellWorker('SET_UNREAD_NOTIFICATIONS', count))
  root.when(root, 'reregister-push-service', (wish) => {
    if ((wish as { platform?: string } | undefined)?.platform === 'web') void subscribeToPushService(root)
  })
  navigator.serviceWorker.addEventListener('message', ({ data }) => {
    if (data?.msgType === 'PUSH_NOTIFICATION_ACTION') openTarget(root, data as PushTarget)
  })
  // The session may have begun before this was loaded.
  begin()
  void tellWorker('SET_UNREAD_NOTIFICATIONS', root.unreadNotifyNumber)
}
