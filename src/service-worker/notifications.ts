import type { NotificationPayload, NotificationSubject } from '@/core/protocol/unreads'
import { notificationText } from '@/core/text'
import { getPushTargetUrl } from '@/shared/frame/notifications/push-target'
import { inOrder, read, write } from './client-state'

export interface PushMessage extends NotificationPayload {
  receiver_user_uid: string
}

/** The number on the icon of the installed app; without one it is a mark. Not every system has it. */
async function setBadge(count?: number) {
  await navigator.setAppBadge?.(count)
}

/** What the one before was shown is not for the next one, nor for whoever finds the computer. */
export const changeUser = ({ registration }: ServiceWorkerGlobalScope, uid: string | null): Promise<void> =>
  inOrder(async () => {
    if (uid === (await read('currentUserUid'))) return
    await write('currentUserUid', uid)
    for (const notification of await registration.getNotifications()) notification.close()
  })

/** Shows what is meant for the person who is signed in. */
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

/** A page has the focus: what was shown has been seen. */
export const resetPushes = (): Promise<void> =>
  inOrder(async () => {
    await write('numUnreadPushs', 0)
    if (await read('numUnreads')) await setBadge()
    else await navigator.clearAppBadge?.()
  })

/** The count of what was shown as notifications goes before that of everything unread. */
export const setUnreads = (count: number): Promise<void> =>
  inOrder(async () => {
    await write('numUnreads', count)
    if (await read('numUnreadPushs')) return
    if (count) await setBadge()
    else await navigator.clearAppBadge?.()
  })

/** A document and the tab in Microsoft Teams are pages of their own; what is framed belongs to another window. */
const isApp = ({ frameType, url }: WindowClient) =>
  frameType !== 'nested' && !/^\/(pdf|ms-teams|chart)(\/|$)/.test(new URL(url).pathname)

/** Opens what the notification is about, in a window that is there if possible. */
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
