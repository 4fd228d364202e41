import type { Root } from '@/core/root'
import { ringtone, startSound } from './sounds'

const ringsFor = 5 * 60_000

/**
 * Rings in one tab only; the next takes over when that tab closes or may not play sounds. Gives a function to
 * end it.
 */
function ring(callUid: string): () => void {
  const life = new AbortController()
  const { signal } = life
  const isOver = new Promise((resolve) => signal.addEventListener('abort', resolve))
  const play = async () => {
    const begun = startSound(ringtone, true)
    // A call may be over before its sound has begun.
    void isOver.then(() => begun.then((sound) => sound.pause())).catch(() => {})
    await Promise.race([begun, isOver])
    await isOver
  }
  navigator.locks
    ?.request(`ringing ${callUid}`, { signal }, play)
    .catch((failure) => signal.aborted || console.warn('The call cannot ring', failure))
  return () => life.abort()
}

/** Calls that are ringing: a second push for one of them is ignored. */
const ringing = new Set<string>()

/** Shows a call and rings until the user answers or ignores it, for `ringsFor` at most. */
export function toastCall(root: Root, markup: string, callUid: string): void {
  if (ringing.has(callUid)) return
  ringing.add(callUid)
  const silence = ring(callUid)
  const otherTabs = new BroadcastChannel(`ignored ${callUid}`)
  const shown = root.$toaster.show(markup, {
    key: callUid,
    duration: null,
    keepAlive: true,
    className: 'call-toast',
    onComplete() {
      ringing.delete(callUid)
      silence()
      otherTabs.close()
    },
    action: [
      {
        class: 'icon-call-hangup fill',
        label: 'Ignore call',
        onClick(_event, toast) {
          otherTabs.postMessage('')
          toast.goAway(0)
        },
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
  otherTabs.onmessage = () => shown.goAway(0)
  setTimeout(() => shown.goAway(), ringsFor)
}
