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

/** Tells the person about what happens elsewhere. Most of it loads when it is first needed. */
export interface NotificationsStore {
  /** What a message can sound like. */
  notificationSounds: NotificationSound[]
  /** The browser can show notifications while no page is open. */
  readonly isWebPushCompatible: boolean
  /** Offers to switch on the notifications of the system, until the person has answered. */
  askNotificationPermission(): void
  /** Has the browser ask for its permission. */
  reqestNotificationPermission(): Promise<void>
}

const importMessages = () => import('../frame/notifications/messages')
let messages: Promise<typeof Messages> | undefined
/** The server may push hundreds of messages at once: they share one import, since even a loaded module takes a while. */
const loadMessages = () =>
  (messages ??= loadPart(importMessages).catch((failure) => {
    messages = undefined
    throw failure
  }))
const importSounds = () => loadInTheEnd(() => import('../frame/notifications/sounds'))
const loadWebPush = () => loadInTheEnd(() => import('../frame/notifications/web-push'))

const hasSystemNotifications = 'Notification' in window
const canPush = 'serviceWorker' in navigator && 'PushManager' in window && hasSystemNotifications

/** Calls that were answered or given up; the script that shows them may still be on its way. */
const endedCalls = new Set<string>()

function endCall({ $toaster }: Root, callUid: string) {
  endedCalls.add(callUid)
  $toaster.close(callUid)
}

/** Milliseconds that the first screen has for itself. */
const startsAfter = 5000

/** Only of a case that is known to be the user's can be told that somebody takes it over, or reopens it. */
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
    // The service worker shows notifications also while no page is open: it must know at once for whom.
    // Another tab may have signed somebody in by now.
    const tellUser = () =>
      canPush && tellServiceWorker('REGISTER_CURRENT_USER', readStoredSession()?.userObj?.user_uid)
    for (const event of ['login-success', 'no-credentials'] as const) this.when(this, event, tellUser)
    this.when(this, 'logout-complete', () => {
      void tellUser()
      // A call may be ringing, with the name of who calls.
      this.$toaster.customClear(true)
      void messages?.then(({ closeNotifications }) => closeNotifications())
    })
    this.when(this, 'rtc-kill-call', (callUid) => endCall(this, callUid))
    this.when(this, 'incoming-notification', async (news) => {
      const payload = news as NotificationPayload
      const callUid = callOf(payload) ?? ''
      // Somebody may be called into the same call again.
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
        // One lost answer must not keep the messages silent.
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
