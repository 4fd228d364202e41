import type { NotificationPayload, NotificationSubject } from '@/core/protocol/unreads'
import { notificationText } from '@/core/text'
import { getPushTargetUrl } from '@/shared/frame/notifications/push-target'
import { inOrder, read, write } from './client-state'

export interface PushMessage extends NotificationPayload {
  receiver_user_uid: string
}

/** Sets the number on the app's icon, or a mark without a number. Some systems support neither. */
async function setBadge(count?: number) {
  await navigator.setAppBadge?.(count)
}

/** Stores the signed-in user. Closes the notifications of the last one, because they are private. */
export const changeUser = ({ registration }: ServiceWorkerGlobalScope, uid: string | null): Promise<void> =>
  inOrder(async () => {
    if (uid === (await read('currentUserUid'))) return
    await write('currentUserUid', uid)
    for (const notification of await registration.getNotifications()) notification.close()
  })

/** Shows the notification if it is meant for the signed-in user. */
export const showPush = (worker: ServiceWorkerGlobalScope, push: PushMessage): Promise<void> =>
  inOrder(async () => {
    if (push.receiver_user_uid !== (await read('currentUserUid'))) return
    const count = (await read('numUnreadPushs')) + 1
    await write('numUnreadPushs', count)
    try {
      await worker.registration.showNotification(push.title, {
        body: notificationText(push.body),
        badge: '/icons/notification-badge.png',
        icon: '/icons/notification-icon.png',
        data: push.data,
        silent: push.silent === true,
      })
      await setBadge(count)
    } catch (error) {
      console.error('A notification could not be shown', error)
    }
  })

/** Resets the count of notifications; called when a page gets the focus, because the user has seen them. */
export const resetPushes = (): Promise<void> =>
  inOrder(async () => {
    await write('numUnreadPushs', 0)
    if (await read('numUnreads')) await setBadge()
    else await navigator.clearAppBadge?.()
  })

/** Stores the number of unread items and marks the icon, unless it shows the count of notifications. */
export const setUnreads = (count: number): Promise<void> =>
  inOrder(async () => {
    await write('numUnreads', count)
    if (await read('numUnreadPushs')) return
    if (count) await setBadge()
    else await navigator.clearAppBadge?.()
  })

/** Whether the window shows the app itself, not a document, a chart, Microsoft Teams or a frame. */
const isApp = ({ frameType, url }: WindowClient) =>
  frameType !== 'nested' && !/^\/(pdf|ms-teams|chart)(\/|$)/.test(new URL(url).pathname)

/** Opens the subject of the notification, in an existing window if possible. */
export async function openNotification(
  { clients }: ServiceWorkerGlobalScope,
  notification: Notification,
): Promise<void> {
  const target = getPushTargetUrl(notification.data as NotificationSubject)
  if (!target.targetUrl) {
    console.error('`targetUrl` to handle push notification is not set. Related data', notification.data)
    throw new Error('`targetUrl` to handle push notification is not set.')
  }
  notification.close()
  const windows = (await clients.matchAll({ type: 'window', includeUncontrolled: true })).filter(isApp)
  const preferred = await inOrder(() => read('preferredClientId'))
  const page = windows.find(({ id }) => id === preferred) ?? windows[0]
  if (!page) {
    await clients.openWindow(target.guestTargetUrl ?? target.targetUrl)
    return
  }
  if (new URL(page.url).pathname !== target.targetUrl)
    page.postMessage({ msgType: 'PUSH_NOTIFICATION_ACTION', ...target })
  await page.focus()
}
