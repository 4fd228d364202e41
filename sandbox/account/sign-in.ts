import type { Account } from './accounts'
import {
  accountByEmail,
  changeProfile,
  freeDomains,
  mailCode,
  oneTimeCode,
  profileOf,
  redeemCode,
  register,
  startSession,
} from './accounts'
import { upgradeGuest } from '../guest/guests'
import type { Routes } from '../http'
import { acceptsCode } from './session'
import { uidOf } from '../uid'
import type { World } from '../world'

const wrongPassword = 'The email address or the password is wrong.'
const deadLink = { status: 400, body: { error: 'This link is not valid any more.' } }
const refuse = (status: number, error: string, more: object = {}) => ({ status, body: { error, ...more } })

const signedIn = (world: World, uid: string, userAgent?: string) => ({
  body: { data: { ...profileOf(world, uid), token: startSession(world, uid, userAgent) } },
})

const usesSingleSignOn = ({ own }: Account) =>
  !own.user_identifiers?.some(({ auth_type }) => auth_type === 'email_password')

/**
 * The code and the address with which the identity provider sends the browser back. A real one shows a
 * sign-in page first.
 */
export const provider = 'northside'
export const providerCode = (uid: string) => uidOf(`provider:${uid}`)
export const providerReturn = (origin: string, uid: string) =>
  `${origin}/?oidc=${provider}&code=${providerCode(uid)}`

/** Signing in, registering and the links that come by e-mail. */
export const signInRoutes: Routes = {
  'POST /api/login-auth-check': ({ world, body, origin }) => {
    const [uid, account] = accountByEmail(world, body.email) ?? []
    return uid && account && usesSingleSignOn(account)
      ? { body: { type: 'sso-login', ssoLink: providerReturn(origin, uid) } }
      : { body: { type: 'password-login' } }
  },

  'POST /api/login': ({ world, body }) => {
    const [uid, account] = accountByEmail(world, body.email) ?? []
    if (!uid || !account) return refuse(401, wrongPassword)
    if (body.password !== account.password)
      return refuse(401, wrongPassword, { attempts: ++account.failedSignIns })

    const { secondFactor } = account
    if (secondFactor?.active && !acceptsCode(account, body.token)) {
      const attempts = body.token ? ++account.failedSignIns : 0
      if (!body.token) world.tell(`Text message to ${account.email}: ${oneTimeCode}`)
      return refuse(401, 'Please enter the code.', {
        mfaTokenRequired: true,
        auth_type: secondFactor.auth_type,
        mobile_phone: secondFactor.phone?.number.slice(-4),
        attempts,
        errors: body.token && { token: 'This code is not valid.' },
      })
    }
    account.failedSignIns = 0
    if (account.own.deleted) return { body: { data: { deleted: true } } }
    return signedIn(world, uid, body.meta?.userAgent)
  },

  'POST /api/sso/oidc/login': ({ world, body }) => {
    const uid = [...world.accounts.keys()].find((known) => providerCode(known) === body.code)
    return uid
      ? signedIn(world, uid, body.meta?.userAgent)
      : { status: 401, body: { errorMsg: 'SSO Login failed.' } }
  },

  /** The assertion is the e-mail address in base64. */
  'POST /api/sso/login': ({ world, body }) => {
    const username = Buffer.from(String(body.SAMLResponse), 'base64').toString()
    const [uid] = accountByEmail(world, username) ?? []
    if (uid) return signedIn(world, uid)
    return refuse(404, 'There is no account yet.', {
      error_code: 'NO_ACCOUNT_CONNECTION',
      data: { username },
    })
  },

  'POST /api/sso/register': ({ world, body, origin }) => {
    const email = String(body.username).toLowerCase()
    const [first_name = '', last_name = ''] = email.split('@')[0]!.split('.')
    const uid = register(world, { email, password: crypto.randomUUID(), first_name, last_name })
    return { body: { redirectLink: providerReturn(origin, uid) } }
  },

  'POST /api/register-lite': ({ world, body }) => {
    const { first_name, last_name, password } = body
    const guest = world.mailedCodes.get(String(body.upgrade_token))
    const email = (guest?.email || String(body.email)).trim().toLowerCase()
    const [uid, known] = accountByEmail(world, email) ?? []
    const isTaken = !!known && uid !== guest?.user_uid
    if (body.upgrade_token && guest?.purpose !== 'upgrade') return deadLink
    if (isTaken && usesSingleSignOn(known)) return refuse(409, 'SSO_USER_EXISTS')
    const errors = {
      ...(isTaken && { email: 'This email address is in use.' }),
      ...(String(password ?? '').length < 10 && { password: 'Use at least 10 characters.' }),
    }
    if (Object.keys(errors).length) return refuse(400, 'Please fix errors', { errors })
    if (guest && redeemCode(world, body.upgrade_token, 'upgrade')) {
      upgradeGuest(world, guest.user_uid, { email, password, first_name, last_name })
      return { body: { data: { user_uid: guest.user_uid } } }
    }
    return { body: { data: { user_uid: register(world, { email, password, first_name, last_name }) } } }
  },

  'POST /api/request-reset-password': ({ world, body }) => {
    const [uid, account] = accountByEmail(world, body.email) ?? []
    if (uid && account)
      mailCode(world, '/reset-password', { purpose: 'reset', user_uid: uid, email: account.email })
    return { body: { message: 'If there is an account, we have sent an email with a link.' } }
  },

  'POST /api/reset-password': ({ world, body }) => {
    if (String(body.newPassword).length < 10)
      return refuse(400, 'Please fix error', { errors: { password: 'Use at least 10 characters.' } })
    const code = redeemCode(world, body.code, 'reset')
    if (code?.email !== String(body.email).trim().toLowerCase()) return deadLink
    world.accounts.get(code.user_uid)!.password = body.newPassword
    return { body: { message: 'Your password has been changed.' } }
  },

  'POST /api/confirm-email': ({ world, body }) => {
    const code = redeemCode(world, body, 'confirm')
    if (!code) return deadLink
    changeProfile(world, code.user_uid, { own: { validated: true } })
    return { body: { message: 'Your email address is confirmed.', data: { user_uid: code.user_uid } } }
  },

  'POST /api/change-email-confirm': ({ world, body }) => {
    const code = redeemCode(world, body, 'change')
    if (!code) return deadLink
    world.accounts.get(code.user_uid)!.email = code.email
    changeProfile(world, code.user_uid, { own: { validated: true } })
    return { body: { message: 'Your email address has been changed.', data: { user_uid: code.user_uid } } }
  },

  'POST /api/org-country-code': ({ world, body }) => ({
    body: { data: world.orgs.get(body.org_uid)?.record.locations?.[0]?.country_code ?? 'AU' },
  }),

  'GET /api/org-sso-details/': ({ world, rest: [org_uid = ''] }) => {
    const org = world.orgs.get(org_uid)
    if (!org?.record.org_features?.includes('SINGLE_SIGN_ON')) return refuse(404, 'No single sign-on')
    const { org_name, sso_provider } = org.record
    return { body: { data: { org_uid, org_name, sso_provider } } }
  },

  'GET /api/free-email-domains': () => ({ body: { data: freeDomains } }),
  'GET /api/guest-validate-upgrade/': ({ world, rest: [code = ''] }) => {
    const guest = world.mailedCodes.get(code)
    if (guest?.purpose !== 'upgrade') return deadLink
    const { first_name, last_name } = world.people.get(guest.user_uid)!
    return { body: { data: { email: guest.email || null, first_name, last_name } } }
  },
}
