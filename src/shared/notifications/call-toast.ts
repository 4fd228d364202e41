/*
 * Shows a toast for a call, with buttons to ignore or answer it, and plays a sound alongside. The
 * uid of the call, which callOf reads from a notification, serves as the key of the toast and
 * tells which call to join.
 */
import type { NotificationPayload } from '@/core/protocol/unreads'
import type { Root } from '@/core/root'

const ringsFor = 5 * 60_000

export const callOf = ({ data }: NotificationPayload) =>
  (data.body as { callObj?: { callUid: string } } | undefined)?.callObj?.callUid

/** Rings until the call is answered, refused or over. */
export function toastCall({ $toaster }: Root, markup: string, callUid: string): void {
  const ring = new Audio('/sounds/zozi_call_notification.wav')
  // Browsers keep a page silent that nobody has touched yet.
  ring.play().catch((failure) => console.warn('The call cannot ring', failure))
  $toaster.show(markup, {
    key: callUid,
    duration: ringsFor,
    keepAlive: true,
    className: 'call-toast',
    // The buttons just dismiss the toast; pausing the sound is left to this callback.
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
