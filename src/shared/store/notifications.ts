import type { NotificationPayload } from '@/core/protocol/unreads'
import { loadInTheEnd, loadPart, soon } from '@/core/lazy'
import { perUser } from '@/core/per-root'
import type { Root } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { readStoredSession } from '@/core/stored-session'
import { wait } from '@/core/wait'
import { callOf } from '../frame/notifications/call-of'
import type * as Messages from '../frame/notifications/messages'
import { suggest } from '../frame/notifications/dismissed-notices'
import { openTarget } from '../frame/notifications/open-target'
import type { PushTarget } from '../frame/notifications/push-target'
import type { NotificationSound } from '../frame/notifications/sounds'
import { tellServiceWorker } from '../frame/notifications/service-worker-messages'

/** Notifies the user of messages, calls and cases. Most of the code is loaded when it is first needed. */
export interface NotificationsStore {
  /** The sounds that messages can have. */
  notificationSounds: NotificationSound[]
  /** Whether the browser can show notifications while no page is open. */
  readonly isWebPushCompatible: boolean
  /** Offers to enable system notifications, unless the user has answered already. */
  askNotificationPermission(): void
  /** Makes the browser ask the user for permission. */
  reqestNotificationPermission(): Promise<void>
}

const importMessages = () => import('../frame/notifications/messages')
let messages: Promise<typeof Messages> | undefined
/** Shares one import between all messages, because the server may push hundreds at once. */
const loadMessages = () =>
  (messages ??= loadPart(importMessages).catch((failure) => {
    messages = undefined
    throw failure
  }))
const importSounds = () => loadInTheEnd(() => import('../frame/notifications/sounds'))
const loadWebPush = () => loadInTheEnd(() => import('../frame/notifications/web-push'))

const hasSystemNotifications = 'Notification' in window
const canPush = 'serviceWorker' in navigator && 'PushManager' in window && hasSystemNotifications

/** Calls that were answered or cancelled while the code that shows them may still be loading. */
const endedCalls = new Set<string>()

function endCall({ $toaster }: Root, callUid: string) {
  endedCalls.add(callUid)
  $toaster.close(callUid)
}

/** Delay for work that must not slow down the first screen (ms). */
const startsAfter = 5000

/**
 * Loads the user's own cases, because the user is told only of known cases that a colleague takes over or
 * reopens.
 */
const learnOwnCases = perUser(async (root) => {
  await wait(startsAfter)
  for (const state of ['OPEN', 'CLOSED'] as const)
    await root.getMyTeamCases({ filters: { state: [state], claimed: true, claimedByUser: true } })
})

export const notifications = rootMixin<NotificationsStore>()({
  ofPage: () => ({ notificationSounds: [] }),

  computed: {
    isWebPushCompatible: () => canPush,
  },

  watch: {
    /** The user has answered the call, here or in another tab. */
    'currentCall.callUid'(callUid?: string) {
      if (callUid) endCall(this, callUid)
    },
  },

  created() {
    soon(importMessages)
    // Tells the service worker who is signed in, because it also shows notifications while no page is open.
    // Reads the stored session, because another tab may have signed in a user.
    const tellUser = () =>
      canPush && tellServiceWorker('REGISTER_CURRENT_USER', readStoredSession()?.userObj?.user_uid)
    for (const event of ['login-success', 'no-credentials'] as const) this.when(this, event, tellUser)
    this.when(this, 'logout-complete', () => {
      void tellUser()
      // The toast of an incoming call shows the name of the caller.
      this.$toaster.customClear(true)
      void messages?.then(({ closeNotifications }) => closeNotifications())
    })
    this.when(this, 'rtc-kill-call', (callUid) => endCall(this, callUid))
    this.when(this, 'incoming-notification', async (news) => {
      const payload = news as NotificationPayload
      const callUid = callOf(payload) ?? ''
      // The user can be called into the same call again.
      endedCalls.delete(callUid)
      const { toastNotify } = await loadMessages()
      if (!endedCalls.has(callUid)) await toastNotify(this, payload)
    })
    if (!this.config.isGuestApp) this.when(this, 'connected', () => void learnOwnCases(this))
    this.when(this, 'case-changed-hands', async (record) =>
      (await loadMessages()).toastCaseOwner(this, record),
    )
    this.when(this, 'incoming-push-notification', async (payload) =>
      (await loadMessages()).pushNotify(this, payload as NotificationPayload),
    )
    if (canPush)
      navigator.serviceWorker.addEventListener('message', ({ data }) => {
        if (data?.msgType === 'PUSH_NOTIFICATION_ACTION') openTarget(this, data as PushTarget)
      })
    const addSounds = async () => {
      if (this.notificationSounds.length) return
      this.notificationSounds = await (await importSounds()).loadSounds(this)
    }
    this.when(this, 'initialized', () =>
      setTimeout(async () => {
        // Loads the sounds after a reconnect if the first request was lost.
        this.when(this, 'connected', addSounds)
        if (canPush) (await loadWebPush()).followWebPush(this)
        await addSounds()
        const { prepareSounds } = await importSounds()
        prepareSounds()
      }, startsAfter),
    )
  },

  methods: {
    askNotificationPermission() {
      const canAsk = hasSystemNotifications && Notification.permission === 'default'
      if (!canAsk || this.config.buildInfo.appType !== 'web') return
      suggest(this, {
        notice: 'PUSH_NOTIFICATION_REQUEST',
        text: this.isMobile
          ? 'Please enable notifications.'
          : 'Don’t miss a thing, please enable desktop notifications.',
        accept: 'Enable',
        onAccept: () => this.reqestNotificationPermission(),
      })
    },

    async reqestNotificationPermission() {
      if (!hasSystemNotifications) return
      await Notification.requestPermission()
      await (await loadWebPush()).subscribeToPushService(this)
    },
  },
})
