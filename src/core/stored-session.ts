import { persist } from './persist'
import type { StoredSession } from './records/own-user'
import { wait } from './wait'

/** The token of the session that has ended on this page, though it may still be stored. */
let ended: string | undefined

/** Gives the stored session, which all tabs of this browser share. */
export function readStoredSession(): StoredSession | null {
  const stored = persist.obfuscation.getItem<StoredSession>('lastLogin')
  if (typeof stored !== 'object' || !stored) return null
  const { userObj, ...device } = stored
  return userObj?.token && userObj.token === ended ? device : stored
}

/**
 * Stores the session of this page. If another tab has signed in or out meanwhile, its session stays, unless
 * this page has just signed in itself.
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

/** Removes the stored session, because the user signs out in this tab. Other tabs notice the change. */
export function endStoredSession(token: string): void {
  ended = token
  removeStored(token)
}

/** How long browsers may take to share a stored value between tabs (ms). */
const sharingTime = 1000

let leaving = Promise.resolve()

/** Removes a session that ended elsewhere. Waits first, because another tab may store the next one. */
export function leaveStoredSession(token: string): void {
  ended = token
  if (!isStored(token)) return
  leaving = wait(sharingTime).then(() => removeStored(token))
}

/** Resolves when the session that this page has left is no longer stored. */
export const storedSessionIsLeft = (): Promise<void> => leaving
