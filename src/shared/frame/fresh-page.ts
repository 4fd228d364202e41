import { ref } from 'vue'
import { perRoot } from '@/core/per-root'
import { persist } from '@/core/persist'
import type { Root } from '@/core/root'
import { storedSessionIsLeft } from '@/core/stored-session'
import { wait } from '@/core/wait'
import { carryToasts } from './notifications/toaster'

/**
 * Loads a new page when another user signs in, because the old page keeps the previous user's records in
 * memory.
 */

/** The page is about to reload and shows nothing more. */
export const isLeaving = ref(false)

const owners = perRoot(() => ({ uid: undefined as string | undefined }))

const registered = 'newRegistration'

/** Remembers the first user whose records the page gets. */
export function beginPage(root: Root): void {
  root.when(root, 'connected', () => (owners(root).uid ??= root.userObj.user_uid))
  if (persist.getItem(registered, null, { sessionStorage })) globalThis.newRegistration = true
  persist.removeItem(registered, { sessionStorage })
}

/** Whether the page has records of another user than the current one, or of a user who has signed out. */
export function isUsed(root: Root): boolean {
  const { uid } = owners(root)
  return !!uid && uid !== root.userObj.user_uid
}

/**
 * Marks that the session was ended from elsewhere: the user's further typing must reach no field of the next
 * page.
 */
export const interrupted = 'interrupted'

/** How long the server may take to answer (ms). Without an answer, a reload would end in a browser error. */
const patience = 5000

/** Whether the server answers. Bypasses the browser's cache. */
export const canLoad = () =>
  Promise.race([
    fetch('/static/watchdog.js', { cache: 'no-store' }).then(
      ({ ok }) => ok,
      () => false,
    ),
    wait(patience),
  ])

/** Loads the path in a new page. Settles only if the server does not answer, and this page stays open. */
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
  // Accepts the new user, because each further navigation would try to reload again.
  owners(root).uid = root.userObj.user_uid ?? owners(root).uid
}
