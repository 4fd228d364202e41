import { revertEmoji } from '@/core/text'
import type { Root } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'

/** What the server tells while the client is open. */
export interface NotificationPayload {
  title?: string
  body?: string
  exclude?: boolean
  data?: {
    type?: string
    is_guest_link?: boolean
    /** The message that it is about, as far as it matters here. */
    body?: { callObj?: { callUid: string } }
  }
}

export interface NotificationsStore {
  toastNotify(payload: NotificationPayload): void
}

const longestText = 80
const ringsFor = 5 * 60_000

const trimLong = (text = '') => (text.length > longestText ? `${text.slice(0, longestText)}...` : text)

/** A call belongs to the app in which the conversation is: the guests' or the main one. */
const isExcluded = ({ config }: Root, { exclude, data }: NotificationPayload) =>
  exclude || !!data?.is_guest_link !== !!config.isGuestApp

/** Rings until the call is answered, refused or over. */
function toastCall({ $toaster, $shtml }: Root, { title = '', body }: NotificationPayload, callUid: string) {
  const ring = new Audio('/sounds/zozi_call_notification.wav')
  // Browsers keep a page silent that nobody has touched yet.
  ring.play().catch((failure) => console.warn('The call cannot ring', failure))
  $toaster.show(`<b>${$shtml(title)}</b><p>${$shtml(trimLong(revertEmoji(body ?? '')))}</p>`, {
    key: callUid,
    duration: ringsFor,
    keepAlive: true,
    className: 'call-toast',
    onComplete: () => ring.pause(),
    action: [
      {
        class: 'icon-call-hangup fill',
        label: 'Ignore call',
        onClick: (_event, toast) => toast.goAway(0),
      },
      {
        class: 'icon-call-phone fill',
        label: 'Answer call',
        onClick(_event, toast) {
          toast.goAway(0)
          window.callLink?.joinCall(callUid)
        },
      },
    ],
  })
}

/** Turns what the server notifies of into what the user sees and hears. So far these are the calls. */
export const notifications = rootMixin<NotificationsStore>()({
  watch: {
    /** Answered, here or in another tab. */
    'currentCall.callUid'(callUid?: string) {
      if (callUid) this.$toaster.close(callUid)
    },
  },

  created() {
    this.when(this, 'incoming-notification', (payload) => this.toastNotify(payload as NotificationPayload))
    this.when(this, 'rtc-kill-call', (callUid) => this.$toaster.close(callUid))
  },

  methods: {
    toastNotify(payload) {
      const callUid = payload.data?.body?.callObj?.callUid
      if (callUid && !isExcluded(this, payload)) toastCall(this, payload, callUid)
    },
  },
})
