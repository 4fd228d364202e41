import { randomUUID } from 'node:crypto'
import type { GuestRequests } from '../../src/core/protocol/guests'
import type { CaseContact } from '../../src/core/records/cases'
import type { PhoneValue } from '../../src/core/records/identifiers'
import { KnownUsers } from '../../src/core/records/people'
import type { KnownTeam } from '../../src/core/records/teams'
import { addAccount, changeProfile, mailCode } from '../account/accounts'
import type { SandboxCase } from '../cases/case-records'
import { personUid } from '../account/people'
import { hereIs } from '../places'
import { providerReturn } from '../account/sign-in'
import { individualTeam } from '../teams/teams'
import { uidOf } from '../uid'
import type { Handlers, World } from '../world'

export interface GuestsWorld {
  /** The codes that were sent to guests, by user uid. */
  passcodes: Map<string, { sentAt: number }>
  /** The times of attempts to request or enter a code. */
  guestAttempts: Map<string, number[]>
}

const mainApp = 'http://localhost:6001'
const guestApp = 'http://localhost:6011'

/** Gives the token in the link to a case that was sent to a guest. */
export const outboundTokenOf = ({ case_key }: SandboxCase) => uidOf(`outbound:${case_key}`)

/** Gives the key that signs a guest in. Links to guests contain it after the "#". */
export const loginKeyOf = (user_uid: string) => uidOf(`login-key:${user_uid}`)

export const teamRegion = (world: World, { org_uid }: KnownTeam) =>
  (world.orgs.get(org_uid ?? '')?.record.locations?.[0]?.country_code as 'AU' | 'US') ?? hereIs(world)

const contacts: Record<string, Pick<CaseContact, 'email' | 'mobile_phone_obj'>> = {
  Ruth: { email: 'ruth.ellery@eastgate.example' },
  Desmond: { email: 'desmond.carrick@eastgate.example' },
  Neil: { email: 'neil.castellan@burnside.example' },
  Helen: { mobile_phone_obj: { code: 'AU', number: '0491 570 006' } },
  Bram: { mobile_phone_obj: { code: 'AU', number: '0491 570 110' } },
}

export const normalise = ({ code, number }: PhoneValue): PhoneValue => {
  const digits = number.replace(/[^\d+]/g, '')
  const prefix = code === 'US' || code === 'CA' ? '+1' : code === 'NZ' ? '+64' : '+61'
  return { code, number, normalized: digits.startsWith('+') ? digits : prefix + digits.replace(/^0/, '') }
}

/** Gives a guest's name with the e-mail address or phone number. */
export function contactOf(world: World, user_uid: string): CaseContact {
  const { email, own } = world.accounts.get(user_uid)!
  const { first_name, last_name } = world.people.get(user_uid)!
  return {
    first_name,
    last_name,
    ...(email ? { email } : { mobile_phone_obj: own.mobile_phone_obj ?? undefined }),
  }
}

export function seedGuests(world: World): void {
  world.passcodes = new Map()
  world.guestAttempts = new Map()
  for (const [name, { email, mobile_phone_obj }] of Object.entries(contacts))
    addAccount(world, personUid(name), email ?? '', randomUUID(), {
      mobile_phone_obj: mobile_phone_obj ? normalise(mobile_phone_obj) : null,
    })
}

/**
 * Gives the uid of the guest with this e-mail address or phone number; creates the guest if there is none.
 */
export function guestAt(world: World, contact: CaseContact, is_patient = false): string {
  const { first_name = '', last_name = '', email } = contact
  const address = email?.trim().toLowerCase()
  const phone = contact.mobile_phone_obj && normalise(contact.mobile_phone_obj)
  const known = [...world.accounts].find(
    ([, account]) =>
      account.region === hereIs(world) &&
      ((address && account.email === address) ||
        (phone && account.own.mobile_phone_obj?.normalized === phone.normalized)),
  )
  if (known) return known[0]
  const user_uid = randomUUID()
  world.people.set(
    user_uid,
    KnownUsers([]).upsert({ user_uid, first_name, last_name, is_guest: true, is_patient }),
  )
  world.personDetails.set(user_uid, { about: '', country: hereIs(world), locations: [] })
  world.contacts.set(user_uid, new Set())
  addAccount(world, user_uid, address ?? '', randomUUID(), { mobile_phone_obj: phone ?? null })
  return user_uid
}

/** Shows the link to a case in the server's terminal instead of sending an e-mail or text message. */
export function inviteGuest(world: World, one: SandboxCase): void {
  const { email, mobile_phone_obj } = one.case_contact ?? {}
  const link = `${guestApp}/chat/${one.team_uid}/${one.group_uid}?guest_outbound_token=${outboundTokenOf(one)}`
  world.tell(`Message to ${email ?? mobile_phone_obj?.number}: ${link}`)
}

/** Turns a guest into a full user, who keeps the conversations. */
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

export const guestsHandlers = (world: World): Handlers<GuestRequests> => ({
  'guest-upgrade-link': (_, { uid }) => {
    if (!world.people.get(uid)?.is_guest) return { error: 'You have a full account already' }
    const { email } = world.accounts.get(uid)!
    const code = mailCode(world, '/register', { purpose: 'upgrade', user_uid: uid, email })
    return { upgrade_link: `${mainApp}/register/${code}` }
  },
  'guest-user-sso-link': (_, { uid }) =>
    world.people.get(uid)?.is_guest
      ? { error: 'Please upgrade your account first' }
      : { ssoLink: providerReturn(mainApp, uid) },
})
