import type { PhonePush } from '@/core/phone-shell'
import type { NotificationSubject } from '@/core/protocol/unreads'
import type { MainRoot } from '@/core/root'
import { openTarget } from '@/shared/frame/notifications/open-target'
import { fetchSounds } from '@/shared/frame/notifications/sounds'
import { getPushTargetUrl } from '@/shared/frame/notifications/push-target'

interface TappedData {
  /** Set if it was shown while the app was open. A tap then opens nothing. */
  foreground?: unknown
  /** The subject, as an object or as JSON. */
  meta?: NotificationSubject | string
}

/** Handles notifications through the phone's own push service. Failures are only logged. */
export function createPushService(root: MainRoot, push: PhonePush) {
  const quietly =
    <A extends unknown[]>(work: (...args: A) => Promise<unknown>) =>
    async (...args: A) => {
      try {
        await work(...args)
      } catch (failure) {
        console.error('Push notifications:', failure)
      }
    }

  let isListening = false
  /** The user is asked for permission once, not on each connection. */
  let hasAsked = false

  /** Registers this phone with the server. Called on each connection, because the server may have lost it. */
  const initPushRegistration = quietly(async () => {
    if (!isListening) await listen()
    let permission = await push.permission()
    if (permission === 'prompt' && !hasAsked) {
      hasAsked = true
      permission = await push.askPermission()
    }
    if (permission !== 'granted') throw new Error('User denied permissions!')
    await push.register()
  })

  async function listen() {
    isListening = true
    await push.onRegistration(
      (push_registration_id) => void root.pushRegister({ push_registration_id }),
      (failure) => console.error('The phone could not be registered for notifications', failure),
    )
  }

  const clearNotifications = quietly(async () => {
    await push.clearDelivered()
    root.pushNotificationsClear()
  })

  const open = quietly(async (data: unknown) => {
    await clearNotifications()
    const { foreground, meta } = data as TappedData
    if (foreground || !meta) return
    const subject = typeof meta === 'string' ? (JSON.parse(meta) as NotificationSubject) : meta
    openTarget(root, getPushTargetUrl(subject, true))
  })

  const createChannels = quietly(async () => {
    if (!push.channels) return
    for (const { android_channel_id: id, label: name, android_sound: sound } of await fetchSounds(root))
      if (id) await quietly(push.channels.create)({ id, name, sound })
  })

  const initPushHandlers = quietly(async () => {
    await push.onTap((data) => void open(data))
    await clearNotifications()
    await createChannels()
  })

  const cleanupPushRegistration = quietly(async () => {
    await quietly(push.removeListeners)()
    isListening = false
    await clearNotifications()
    for (const id of (await push.channels?.list()) ?? []) await quietly(push.channels!.remove)(id)
  })

  async function redoPushRegistration(wish: unknown) {
    if ((wish as { appType?: string } | null)?.appType?.toLowerCase() !== 'app') return
    await cleanupPushRegistration()
    await initPushRegistration()
    await initPushHandlers()
  }

  return { initPushRegistration, initPushHandlers, clearNotifications, redoPushRegistration }
}
