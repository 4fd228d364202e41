import { randomUUID } from 'node:crypto'
import type { CaseContact } from '../src/core/records/cases'
import { KnownUsers } from '../src/core/records/people'
import { addAccount, changeProfile } from './accounts'
import { individualTeam } from './teams'
import type { World } from './world'

const digits = (phone?: CaseContact['mobile_phone_obj']) =>
  phone?.number.replace(/\D/g, '').replace(/^0+/, '')

/** The guest who is reached at this address or number; whoever is new gets a record. */
export function guestAt(
  world: World,
  { email, mobile_phone_obj, first_name, last_name }: CaseContact,
): string {
  const address = email?.trim().toLowerCase()
  const number = digits(mobile_phone_obj)
  for (const [uid, account] of world.accounts) {
    if (!world.people.get(uid)?.is_guest) continue
    if (
      (address && account.email === address) ||
      (number && digits(account.own.mobile_phone_obj ?? undefined) === number)
    )
      return uid
  }
  const user_uid = randomUUID()
  world.people.set(user_uid, KnownUsers([]).upsert({ user_uid, first_name, last_name, is_guest: true }))
  world.personDetails.set(user_uid, { about: '', country: 'AU', locations: [] })
  world.contacts.set(user_uid, new Set())
  addAccount(world, user_uid, address ?? '', randomUUID(), { mobile_phone_obj: mobile_phone_obj ?? null })
  return user_uid
}

/** A guest becomes a full member of the network and keeps their conversations. */
export function upgradeGuest(
  world: World,
  user_uid: string,
  { email, password, ...names }: { email: string; password: string; first_name: string; last_name: string },
): void {
  const account = world.accounts.get(user_uid)!
  Object.assign(account, { email, password })
  changeProfile(world, user_uid, {
    known: { ...names, is_guest: false, is_patient: false },
    own: {
      registrationStatus: { completed: false },
      user_identifiers: [{ auth_type: 'email_password', username: email }],
    },
  })
  individualTeam(world, user_uid)
}
