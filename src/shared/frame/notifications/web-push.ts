import type { Root } from '@/core/root'
import { tellServiceWorker } from './service-worker-messages'

/** Subscribes this browser to the push notifications of the user, if that is allowed. */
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
  root.when(root, 'login-success', () => subscribeToPushService(root))
  root.when(root, 'browser-focus', (hasFocus) => hasFocus && tellServiceWorker('RESET_UNREAD_PUSHS'))
  root.when(root, 'unread-notifications', (count) => tellServiceWorker('SET_UNREAD_NOTIFICATIONS', count))
  root.when(root, 'reregister-push-service', (wish) => {
    if ((wish as { platform?: string } | undefined)?.platform === 'web') void subscribeToPushService(root)
  })
  // The session may have begun before this was loaded.
  void subscribeToPushService(root)
  // A page that opens with the focus gets no focus event.
  if (document.hasFocus()) void tellServiceWorker('RESET_UNREAD_PUSHS')
  void tellServiceWorker('SET_UNREAD_NOTIFICATIONS', root.unreadNotifyNumber)
}
