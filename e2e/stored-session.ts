import { profileOf, startSession } from '../sandbox/account/accounts'
import type { World } from '../sandbox/world'
import { persist } from '../src/core/persist'

type Entry = Record<'name' | 'value', string>

/** A storage that only collects the written entries. */
const storageOf = (entries: Entry[]) =>
  ({ setItem: (name: string, value: string) => void entries.push({ name, value }) }) as Storage

/** Hides the label of the testers' panel, because it would cover buttons that the tests press. */
function hideHostLabel() {
  const localStorage: Entry[] = []
  persist.setItem('qe:hideUntil', Date.parse('2100-01-01'), { localStorage: storageOf(localStorage) })
  return localStorage
}

/** Gives the stored data of a browser that opens the app for the first time. */
export const newcomerStorage = () => ({
  cookies: [],
  origins: ['http://localhost:6001', 'http://localhost:6011'].map((origin) => ({
    origin,
    localStorage: hideHostLabel(),
  })),
})

/** Gives the stored data of a browser in which this user has signed in. */
export function storedSession(world: World, user_uid: string) {
  const localStorage = hideHostLabel()
  const { approved, validated, registrationStatus, user_attr } = profileOf(world, user_uid)
  const origin = `http://localhost:${world.people.get(user_uid)?.is_guest ? 6011 : 6001}`
  const token = startSession(world, user_uid)
  const userObj = { user_uid, token, approved, validated, registrationStatus, user_attr }
  persist.obfuscation.setItem('lastLogin', { userObj }, { localStorage: storageOf(localStorage) })
  return { cookies: [], origins: [{ origin, localStorage }] }
}
