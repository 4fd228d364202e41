import { ref } from 'vue'
import { perRoot } from '@/core/per-root'
import { persist } from '@/core/persist'
import type { Root } from '@/core/root'
import { storedSessionIsLeft } from '@/core/stored-session'
import { wait } from '@/core/wait'
import { carryToasts } from './notifications/toaster'

/**
 * What somebody has read stays in the memory of their page, in computed values and in screens that were left, for as
 * long as the page lives. So whoever comes after them gets a new one.
 */

/** The page is about to go, and shows nothing more. */
export const isLeaving = ref(false)

const owners = perRoot(() => ({ uid: undefined as string | undefined }))

const registered = 'newRegistration'

/** A page belongs to the first person whose records it gets. */
export function beginPage(root: Root): void {
  root.when(root, 'connected', () => (owners(root).uid ??= root.userObj.user_uid))
  if (persist.getItem(registered, null, { sessionStorage })) globalThis.newRegistration = true
  persist.removeItem(registered, { sessionStorage })
}

/** Whether the page knows the records of somebody else than the user, or of somebody who has signed out. */
export function isUsed(root: Root): boolean {
  const { uid } = owners(root)
  return !!uid && uid !== root.userObj.user_uid
}

/** Marks that somebody was signed out from elsewhere: what they go on typing belongs into no field of the next page. */
export const interrupted = 'interrupted'

/** A page that does not arrive by then would leave the user with an error of the browser (ms). */
const patience = 5000

/** Asks past the copies that a browser may keep of the page itself. */
export const canLoad = () =>
  Promise.race([
    fetch('/static/watchdog.js', { cache: 'no-store' }).then(
      ({ ok }) => ok,
      () => false,
    ),
    wait(patience),
  ])

/** Goes to the path in a new page. Settles only when there is none to be had: then this one has to go on. */
export async function loadAnew(root: Root, path: string): Promise<void> {
  root.loading('fresh-page', true)
  await storedSessionIsLeft()
  if (await canLoad()) {
    carryToasts()
    persist.setItem(registered, globalThis.newRegistration, { sessionStorage })
    history.replaceState(null, '', path.replace(/^\/+/, '/'))
    location.reload()
    await new Promise(() => {})
  }
  root.loading('fresh-page', false)
  isLeaving.value = false
  // Whoever is signed in by now does not wait once more with each step.
  owners(root).uid = root.userObj.user_uid ?? owners(root).uid
}
