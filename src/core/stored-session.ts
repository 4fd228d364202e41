import { persist } from './persist'
import type { StoredSession } from './records/own-user'
import { wait } from './wait'

/** The session that this page knows to be over, though it may still be stored. */
let ended: string | undefined

/** The sign-in that all tabs of this browser share. */
export function readStoredSession(): StoredSession | null {
  const stored = persist.obfuscation.getItem<StoredSession>('lastLogin')
  if (typeof stored !== 'object' || !stored) return null
  const { userObj, ...device } = stored
  return userObj?.token && userObj.token === ended ? device : stored
}

/**
 * Stores what became of this page's session. When another tab has signed in or out
 * meanwhile, its session stays, unless this page has just signed in itself.
 */
export function writeStoredSession(session: StoredSession | null, before: StoredSession | null): void {
  const token = session?.userObj?.token
  const known = before?.userObj?.token
  const isNew = token && token !== known
  if (!isNew && readStoredSession()?.userObj?.token !== known) return
  if (token === ended) ended = undefined
  const isEmpty = !Object.values(session ?? {}).some(Boolean)
  persist.obfuscation.setItem('lastLogin', isEmpty ? null : session)
}

const isStored = (token: string) =>
  persist.obfuscation.getItem<StoredSession>('lastLogin')?.userObj?.token === token

function removeStored(token: string) {
  if (isStored(token)) persist.removeItem('lastLogin')
}

/** The user signs out in this tab; all others hear of it. */
export function endStoredSession(token: string): void {
  ended = token
  removeStored(token)
}

/** Browsers share what is stored with a delay (ms). */
const sharingTime = 1000

let leaving = Promise.resolve()

/** The session has ended elsewhere. Another tab may have stored the next one already, which must stay. */
export function leaveStoredSession(token: string): void {
  ended = token
  if (!isStored(token)) return
  leaving = wait(sharingTime).then(() => removeStored(token))
}

/** Settles when no new page can take up the session that this one has left. */
export const storedSessionIsLeft = (): Promise<void> => leaving
