import { persist } from './persist'
import type { StoredSession } from './records/own-user'

/** The sign-in that all tabs of this browser share. */
export function readStoredSession(): StoredSession | null {
  const stored = persist.obfuscation.getItem<StoredSession>('lastLogin')
  return typeof stored === 'object' ? stored : null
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
  const isEmpty = !Object.values(session ?? {}).some(Boolean)
  persist.obfuscation.setItem('lastLogin', isEmpty ? null : session)
}
