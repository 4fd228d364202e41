import { randomUUID } from 'node:crypto'
import type {
  MFADevice,
  OwnUser,
  UserFeature,
  UserSession,
  UserSettings,
} from '../../src/core/records/own-user'
import type { PhoneValue } from '../../src/core/records/identifiers'
import type { KnownUser } from '../../src/core/records/people'
import { KnownUsers } from '../../src/core/records/people'
import { greet } from '../admin/admin'
import { needsLicence } from './lookups'
import { isColleague } from '../orgs/org-records'
import { changePerson, personUid, regionOf } from './people'
import { hereIs } from '../places'
import { uidOf } from '../uid'
import type { World } from '../world'

/** What only the account's owner and the server see; what other users see is in `people`. */
export interface Account {
  /** The region whose server holds the account. */
  region: string
  email: string
  password: string
  own: Omit<OwnUser, 'token' | 'email' | keyof KnownUser>
  settings: UserSettings
  failedSignIns: number
  /** When the user registered; missing for the accounts that the server starts with. */
  registered?: number
  secondFactor?: Omit<MFADevice, 'mobile_phone'> & { phone?: PhoneValue; recoveryCodes: string[] }
}

/** What a code in a link that the server sends by e-mail stands for. */
export interface MailedCode {
  purpose: 'confirm' | 'change' | 'reset' | 'upgrade'
  user_uid: string
  email: string
}

interface Session extends Omit<UserSession, 'token'> {
  user_uid: string
  ended?: boolean
}

export interface AccountsWorld {
  /** By user uid. */
  accounts: Map<string, Account>
  /** By session token. */
  sessions: Map<string, Session>
  mailedCodes: Map<string, MailedCode>
  /** The uid of the user who signed in at a provider for the phone app, by the app's channel. */
  signInChannels: Map<string, string>
}

/** The password of every account, and the code that every text message and authenticator app shows. */
export const password = 'harbourside'
export const oneTimeCode = '123456'

/** Accounts that differ from the default, by first name. */
const special: Record<string, Partial<Account['own']>> = {
  Amelia: {
    mobile_phone_obj: { code: 'AU', number: '0491 570 156', normalized: '+61491570156' },
    features: ['WEB_CALL', 'FOCUS_MODE', 'OUTBOUND_CASE_PREVIEW'].map((identifier) => ({
      identifier,
      user_uid: personUid('Amelia'),
    })),
  },
  // Signs in through an identity provider.
  Olivia: { user_identifiers: [{ auth_type: 'sso_oidc', username: 'olivia@zozi.example' }] },
  // One account for each level of the staff console, and the one that greets new users.
  Petra: { auths: ['ADMIN'] },
  Dev: { auths: ['DEV'] },
  Sally: { auths: ['SALES'] },
  Zozi: { auths: ['ADMIN'] },
  Imogen: { approved: false },
  Daniel: { deleted: true },
  Anh: { validated: false },
  Callum: { approved: false },
  Zainab: {
    license_number: null,
    registrationStatus: { completed: false, errors: { license_number: 'Please add your AHPRA number' } },
  },
}

const newSettings = (): UserSettings => ({
  pause_notifications_timestamp: null,
  notifications: {
    notify: 'YES',
    silent: false,
    sound: 'chime',
    email: true,
    messages: { notify: 'YES', silent: false },
    patients: { notify: 'YES', silent: false, sms: false, email: false },
    cases: { notify: 'YES', silent: false },
  },
})

export function addAccount(
  world: World,
  user_uid: string,
  email: string,
  password: string,
  own: Account['own'],
): Account {
  const account: Account = {
    region: regionOf(world, user_uid),
    email,
    password,
    own: {
      validated: true,
      approved: true,
      registrationStatus: { completed: true },
      user_attr: { features: [] },
      features: [{ identifier: 'WEB_CALL', user_uid }],
      auths: [],
      user_identifiers: [{ auth_type: 'email_password', username: email }],
      mobile_phone_obj: null,
      post_code: '2060',
      license_number: 'MED0001729345',
      ...own,
    },
    settings: newSettings(),
    failedSignIns: 0,
  }
  world.accounts.set(user_uid, account)
  return account
}

/** Creates an account for everybody but guests, with the address `<first name>@zozi.example`. */
export function seedAccounts(world: World): void {
  world.accounts = new Map()
  world.sessions = new Map()
  world.mailedCodes = new Map()
  world.signInChannels = new Map()
  for (const { user_uid, first_name, is_guest, pause_notifications_timestamp } of world.people.values()) {
    if (is_guest) continue
    const email = `${first_name.toLowerCase()}@zozi.example`
    const account = addAccount(world, user_uid, email, password, special[first_name] ?? {})
    account.settings.pause_notifications_timestamp = pause_notifications_timestamp
  }
  world.accounts.get(personUid('Ingrid'))!.secondFactor = {
    auth_type: 'SMS',
    active: true,
    phone: { code: 'AU', number: '0491 570 157', normalized: '+61491570157' },
    recoveryCodes: ['harbour-01'],
  }
}

export const freeDomains = ['freemail.example', 'homemail.example']

/** Creates a user whose e-mail address is not confirmed yet, and gives the uid. */
export function register(
  world: World,
  { email, password, ...names }: { email: string; password: string; first_name: string; last_name: string },
): string {
  const user_uid = randomUUID()
  world.people.set(user_uid, KnownUsers([]).upsert({ user_uid, ...names, online: true }))
  world.personDetails.set(user_uid, { about: '', country: '', locations: [] })
  world.contacts.set(user_uid, new Set())
  addAccount(world, user_uid, email, password, {
    validated: false,
    // Without a work address, the account waits for approval by the staff.
    approved: !freeDomains.includes(email.split('@')[1] ?? ''),
    registrationStatus: { completed: false },
    license_number: null,
    post_code: null,
  })
  world.accounts.get(user_uid)!.registered = world.now()
  mailCode(world, '/confirm-email', { purpose: 'confirm', user_uid, email })
  greet(world, user_uid)
  return user_uid
}

export function accountByEmail(world: World, given: unknown): [uid: string, account: Account] | undefined {
  const email = String(given).trim().toLowerCase()
  return [...world.accounts].find(
    ([, account]) => !!email && account.email === email && account.region === hereIs(world),
  )
}

/** Creates a code and shows its link in the server's terminal instead of sending an e-mail. */
export function mailCode(world: World, page: string, code: MailedCode): string {
  const text = randomUUID()
  world.mailedCodes.set(text, code)
  world.tell(`Mail to ${code.email}: ${page}/${text}`)
  return text
}

/** Gives what the code stands for and deletes it, because each code works once. */
export function redeemCode(
  world: World,
  text: unknown,
  purpose: MailedCode['purpose'],
): MailedCode | undefined {
  const code = world.mailedCodes.get(String(text))
  if (code?.purpose !== purpose) return undefined
  world.mailedCodes.delete(String(text))
  return code
}

/** Gives a token that contains the user's uid, so that sessions survive a restart of the server. */
const tokenOf = (world: World, start: string, user_uid: string) =>
  [start, user_uid, uidOf(`session:${hereIs(world)}:${start}${user_uid}`)].join('.')

export function startSession(world: World, user_uid: string, userAgent = ''): string {
  const token = tokenOf(world, randomUUID(), user_uid)
  const [browser, version] = /(Firefox|Edg|Chrome|Safari)\/([\d.]+)/.exec(userAgent)?.slice(1) ?? []
  const [os] = /Windows|Android|iPhone|iPad|Mac OS|Linux/.exec(userAgent) ?? []
  world.sessions.set(token, {
    user_uid,
    browser: { name: browser, version },
    os: { name: os },
    last_used: world.now(),
  })
  return token
}

/** Gives the uid of the session's user, or nothing if the session has ended or the token is not valid. */
export function sessionUser(world: World, token: unknown): string | undefined {
  if (typeof token !== 'string') return undefined
  const [start = '', user_uid = ''] = token.split('.')
  if (!world.accounts.has(user_uid) || token !== tokenOf(world, start, user_uid)) return undefined
  const session = world.sessions.get(token) ?? { user_uid }
  if (session.ended) return undefined
  world.sessions.set(token, { ...session, last_used: world.now() })
  return user_uid
}

/** Gives the features of the organisations where the user works. */
const orgFeatures = (world: World, uid: string): UserFeature[] =>
  [...world.orgs.values()].flatMap((org) => {
    const { org_uid, record } = org
    return isColleague(org, uid)
      ? (record.org_features ?? []).map((identifier) => ({ identifier, org_uid }))
      : []
  })

export const hasFeature = (world: World, uid: string, identifier: string, org_uid?: string | null): boolean =>
  !!profileOf(world, uid).features?.some(
    (one) => one.identifier === identifier && (one.user_uid === uid || one.org_uid === org_uid),
  )

/** Gives the profile as its own user sees it. */
export function profileOf(world: World, user_uid: string): OwnUser {
  const account = world.accounts.get(user_uid)
  const person = world.people.get(user_uid)
  if (!account || !person) throw new Error(`${user_uid} has no account`)
  const { profession, specialty, location: _, ...known } = person
  const features = [...(account.own.features ?? []), ...orgFeatures(world, user_uid)]
  const work = profession as OwnUser['profession']
  return {
    ...known,
    profession: work && { ...work, license_required: needsLicence(work.label) },
    specialty: specialty as OwnUser['specialty'],
    deactivated: !!known.deactivated,
    ...world.personDetails.get(user_uid),
    ...account.own,
    features,
    email: account.email,
    mfa_enabled: !!account.secondFactor?.active,
  }
}

/** Changes a user's profile. `known` is pushed to everybody, the whole profile to the user. */
export function changeProfile(
  world: World,
  user_uid: string,
  { known, own }: { known?: Partial<KnownUser>; own?: Account['own'] },
): OwnUser {
  Object.assign(world.accounts.get(user_uid)!.own, own)
  if (known) changePerson(world, user_uid, known)
  const profile = profileOf(world, user_uid)
  world.push([user_uid], 'update-user', profile)
  return profile
}
