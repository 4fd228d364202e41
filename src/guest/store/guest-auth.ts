import { command } from '@/core/command'
import type { Answer } from '@/core/http'
import { askServer } from '@/core/http'
import type { Envelope, ReplyOf } from '@/core/protocol'
import type { GuestPasscode, GuestSession, GuestSignIn } from '@/core/protocol/guests'
import { sorry } from '@/core/refusal'
import { rootMixin } from '@/core/root-mixin'
import type { GuestRoot } from '../root'

/** The result of a sign-in: a session, or the uid of the user to whom a passcode was sent. */
export type GuestSignInData = Partial<GuestSession> & { user_uid: string }

/** Signs guests in. Errors are thrown as the server's answer, with `error` and `errors` by field. */
export interface GuestAuthStore {
  registerGuestUser(form: GuestSignIn): Promise<GuestSignInData>
  validateGuestOtp(user_uid: string, otp: string, guest_outbound_token?: string): Promise<GuestSession>
  /** Signs in with the key behind "#" in a link that was sent to the guest. */
  validateLoginKey(key: string): Promise<Envelope<GuestSession>>
  /** Gives the link to the chat of this token, or `error` if the token was sent to another guest. */
  validateOutboundGuestToken(token: string): Promise<Envelope & Pick<GuestSession, 'guest_case_link'>>
  guestUpgradeLink(): Promise<ReplyOf<'guest-upgrade-link'>>
  guestUserSSOLink(): Promise<ReplyOf<'guest-user-sso-link'>>
  /** Starts the session, or ends it if another user is signed in and chooses to stay. */
  _finishLoginGuestUser(session: Partial<GuestSession>): Promise<void>
}

/** Gives the data of an answer. Throws the answer if it has none, because the request has failed then. */
function dataOf<T>({ ok, body }: Answer<Envelope<T>>): T {
  if (ok && body?.data && !body.error) return body.data
  throw body?.error ? body : { ...body, error: sorry }
}

export const guestAuthApiMixin = rootMixin<GuestAuthStore, GuestRoot>()({
  methods: {
    async registerGuestUser(form) {
      const url = `${this.config.apiHost}/api/register-guest`
      const data = dataOf(await askServer<Envelope<GuestSignInData>>(url, form))
      if (data.token) await this._finishLoginGuestUser(data)
      return data
    },

    async validateGuestOtp(user_uid, otp, guest_outbound_token) {
      const url = `${this.config.apiHost}/api/guest-login-validate-otp`
      const form: GuestPasscode = { otp, user_uid, guest_outbound_token }
      const data = dataOf(await askServer<Envelope<GuestSession>>(url, form))
      await this._finishLoginGuestUser(data)
      return data
    },

    async validateLoginKey(key) {
      const url = `${this.config.apiHost}/api/guest-validate-login/${encodeURIComponent(key)}`
      const answer = await askServer<Envelope<GuestSession>>(url)
      await this._finishLoginGuestUser(dataOf(answer))
      return answer.body
    },

    async validateOutboundGuestToken(token) {
      const url = `${this.config.apiHost}/api/guest-validate-outbound-token/${encodeURIComponent(token)}`
      return (await askServer(url, undefined, { 'X-Auth-Token': this.userObj.token ?? '' })).body
    },

    guestUpgradeLink: command('guest-upgrade-link'),
    guestUserSSOLink: command('guest-user-sso-link'),

    async _finishLoginGuestUser({ token, user_uid, first_name, last_name, is_guest }) {
      const session = { token, user_uid, first_name, last_name, is_guest }
      if (!(await this.giveWayTo(session))) return this.endSession(session)
      this.setUserObj(session, 'guest login')
      if (this.userObj.token) this.trigger('login-success')
    },
  },
})
