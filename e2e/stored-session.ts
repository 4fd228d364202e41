import { profileOf, startSession } from '../sandbox/accounts'
import type { World } from '../sandbox/world'
import { persist } from '../src/core/persist'

/** What the browser of somebody who signed in earlier has stored. */
export function storedSession(world: World, user_uid: string) {
  const localStorage: { name: string; value: string }[] = []
  const { approved, validated, registrationStatus, user_attr } = profileOf(world, user_uid)
  const token = startSession(world, user_uid)
  const userObj = { user_uid, token, approved, validated, registrationStatus, user_attr }
  const storage = { setItem: (name: string, value: string) => void localStorage.push({ name, value }) }
  persist.obfuscation.setItem('lastLogin', { userObj }, { localStorage: storage as Storage })
  return { cookies: [], origins: [{ origin: 'http://localhost:6001', localStorage }] }
}
