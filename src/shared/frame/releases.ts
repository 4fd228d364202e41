import { ref } from 'vue'
import { buildInfo } from '@/core/build-info'
import { persist } from '@/core/persist'
import { isAtWork } from '../forms/unsaved-work'

/** Detects new releases of the client and loads them in all tabs. */

const checkEvery = 5 * 60_000
/** If the user applies the update again within this time (ms), the page still has the old release. */
const patience = 60_000
const pressedKey = 'updaterPressed'

interface Pressed {
  value: number
  /** Epoch milliseconds. */
  expiry: number
}

function readPressed(): Pressed {
  const stored = persist.getItem<Pressed>(pressedKey, null, { sessionStorage })
  if (stored && stored.expiry > Date.now()) return stored
  persist.removeItem(pressedKey, { sessionStorage })
  return { value: 0, expiry: Date.now() + patience }
}

const pressed = readPressed()
/** The page still runs the old release: the next press clears what the browser has stored. */
const isStuck = pressed.value >= (buildInfo.safari ? 1 : 2)

export const needsUpdate = ref(false)

const channel = new BroadcastChannel('zozi-updater-channel')
channel.addEventListener('message', ({ data }) => {
  if (data === 'updateReady') void look()
  if (data !== 'reload') return
  // Does not reload while the user is in a call or at work, although another tab loads the new release.
  if (isAtWork()) needsUpdate.value = true
  else location.reload()
})

function announce() {
  needsUpdate.value = true
  channel.postMessage('updateReady')
}

let registration: ServiceWorkerRegistration | undefined

/** Gives the build time of a service worker's release; undefined if the worker does not answer. */
function releaseOf(worker: ServiceWorker): Promise<number | undefined> {
  const { port1, port2 } = new MessageChannel()
  return new Promise((resolve) => {
    port1.onmessage = ({ data }) => resolve(data)
    setTimeout(resolve, 3000)
    worker.postMessage({ msgType: 'TELL_RELEASE', value: port2 }, [port2])
  })
}

/** Offers an update if a service worker has a newer release than the page. */
async function look() {
  const { active, waiting } = registration ?? {}
  // The first service worker of a browser takes over at once and means no new release.
  if (!active) return
  const release = (await releaseOf(waiting ?? active)) ?? 0
  if (waiting && release === buildInfo.builtAt) waiting.postMessage({ msgType: 'SKIP_WAITING' })
  // Also compares the release, because another tab may have activated it before this tab noticed it.
  else if ((waiting || release > buildInfo.builtAt) && !needsUpdate.value) announce()
}

async function followServiceWorker() {
  registration = await navigator.serviceWorker.register('/service-worker.js')
  const follow = () => registration?.installing?.addEventListener('statechange', look)
  registration.addEventListener('updatefound', follow)
  follow()
  void look()
  setInterval(() => registration?.update().catch(() => {}), checkEvery)
}

if (isStuck) announce()
// The development server updates the page by itself.
if (buildInfo.appType === 'web' && 'serviceWorker' in navigator && import.meta.env.PROD)
  followServiceWorker().catch((error) => console.error('updater: SW event: onRegisterError', error))

export async function applyUpdate(): Promise<void> {
  if (isStuck) {
    persist.removeItem(pressedKey, { sessionStorage })
    return globalThis.clearZozi()
  }
  for (const registration of (await navigator.serviceWorker?.getRegistrations()) ?? []) {
    registration.waiting?.postMessage({ msgType: 'SKIP_WAITING' })
    await registration.unregister()
  }
  persist.setItem(pressedKey, { ...pressed, value: pressed.value + 1 }, { sessionStorage })
  channel.postMessage('reload')
  location.reload()
}
