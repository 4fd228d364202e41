import { v4 as uuid } from 'uuid'
import { command } from '../command'
import { useEventTracer } from '../event-tracer'
import { useFetchByAppType } from '../fetch-by-app-type'
import { fetchKept } from '../fetch-kept'
import { safeAddress, storedFileAddress } from '../file-address'
import type { Answer } from '../http'
import { askServer, httpApi, jsonHeaders } from '../http'
import { perRoot } from '../per-root'
import type { Envelope } from '../protocol'
import type { OwnUser } from '../records/own-user'
import { sorry, withError } from '../refusal'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'
import { lostReply } from '../socket'
import { endStoredSession, leaveStoredSession, readStoredSession } from '../stored-session'
import { wait } from '../wait'
import type { ReportsStore } from './reports'
import { reports } from './reports'

type Form = Record<string, unknown>

/** What the server answers to a sign-in. */
export type SignInReply = Envelope<OwnUser> & {
  mfaTokenRequired?: boolean
  auth_type?: string
  /** The number that the code was sent to; all but the last digits are asterisks. */
  mobile_phone?: string
  /** Failed attempts since the last success. */
  attempts?: number
  successfulLogin?: boolean
  errorMsg?: string
  error_code?: string
}

/** The newest version of the app in a shop, and those that still work. */
export interface AppVersion {
  version: string
  versions: string[]
  mandatory?: boolean
}

/** Sign-in, sign-out, stored files and traces, mostly over HTTP. */
export interface SignInStore extends AccessStore, ReportsStore {}

interface AccessStore {
  /** The last sign-in to a deactivated account, kept for its reactivation. */
  _keepLastLoginFail: SignInReply | null

  registerUser(form: Form): Promise<Envelope>
  /** This and the three below give nothing when the server does not answer. */
  loginAuthType(
    form: Form,
  ): Promise<(Envelope & { type?: 'password-login' | 'sso-login'; ssoLink?: string }) | undefined>
  loginUser(form: Form): Promise<SignInReply | undefined>
  loginUserOIDC(form: Form): Promise<SignInReply | undefined>
  loginUserSSO(form: Form): Promise<SignInReply | undefined>
  /** Gives nothing when the page is redirected to the provider. */
  registerUserSSO(form: Form): Promise<Envelope | undefined>
  /** Adds the device id to the form. */
  _preLoginUser(form: Form): void
  _postLoginUser(answer: { ok?: boolean }, body: SignInReply): Promise<void>
  /**
   * Makes way for another user, because a browser has only one. Asks before it signs the current user out,
   * also on the server. Gives false if the current user stays; then the start page opens.
   */
  giveWayTo(user: OwnUser): Promise<boolean>

  requestResetPassword(form: Form): Promise<Envelope>
  resetPassword(form: Form): Promise<Envelope>
  validateEmail(code: string): Promise<Envelope<{ user_uid?: string }>>
  changeEmailConfirm(code: string): Promise<Envelope<{ user_uid?: string }>>
  /** The country of an organisation that people may register with directly. */
  getDirectRegoCountry(org_uid: string): Promise<Envelope<string>>
  appVersions(): Promise<Envelope & { ios?: AppVersion; android?: AppVersion }>

  reactivateUser(): Promise<Envelope>
  deactivateUser(): Promise<Envelope>
  resendEmailConfirm(): Promise<Envelope>
  /** Signs out on the server, as far as it can be reached, and then here. */
  userLogout(reason?: string): Promise<void>
  /** Signs out here. May run twice. */
  postUserLogout(reason?: string): Promise<true | undefined>

  /** The address at which a page shows a stored file. `path` is its bucket, a slash and its uid. */
  authFetch(path: string): Promise<string>
  authFetchBlob(path: string): Promise<Blob>
  urlPreview(url: string): Promise<unknown>
}

/** The reason for signing out when another user signs in here. */
export const givingWay = 'somebody else signs in'

/** The reason of the running sign-out, kept because the server may end the session before it answers. */
const leaving = perRoot((): { reason?: string } => ({}))

/** How long signing out waits for the server (ms). */
const logoutPatience = 3000

/** Announces a sign-out to the screens. An error in one of them must not stop it. */
function prepareScreens(tell: () => void) {
  try {
    tell()
  } catch (failure) {
    console.error('A screen could not prepare for signing out', failure)
  }
}

async function post<T extends Envelope>(root: Root, path: string, data: unknown): Promise<T> {
  const reply = await httpApi<T>(root.config.apiHost + path, data)
  // The server may be in maintenance.
  if (reply.error) void root.serverStatusCheck()
  return reply
}

const postByAppType = <T>(root: Root, path: string, data: unknown) =>
  useFetchByAppType(root.config)<T>(root.config.apiHost + path, {
    method: 'POST',
    headers: jsonHeaders,
    data,
  })

const storedFile = async (root: Root, path: string): Promise<Blob> => {
  const address = storedFileAddress(root.config.apiHost, path)
  if (!address) throw new Error('There is no such file')
  const response = await fetchKept(address, { headers: { 'x-auth-token': root.userObj.token ?? '' } })
  if (!response.ok) throw new Error('The file could not be loaded')
  return response.blob()
}

/** A failed sign-in may mean that the server is in maintenance. */
const signInFailed = (root: Root, failure: unknown): undefined => {
  void root.serverStatusCheck()
  console.warn('Signing in failed:', failure instanceof Error ? failure.message : failure)
}

export const signIn = rootMixin<AccessStore>()({
  mixins: [reports],

  ofUser: () => ({ _keepLastLoginFail: null }),

  methods: {
    registerUser(form) {
      return post(this, '/api/register-lite', form)
    },

    async loginAuthType(form) {
      try {
        const { body } = await askServer(`${this.config.apiHost}/api/login-auth-check`, form)
        return withError(body)
      } catch (failure) {
        return signInFailed(this, failure)
      }
    },

    async loginUser(form) {
      try {
        this._preLoginUser(form)
        const answer: Answer<SignInReply> = await askServer(`${this.config.apiHost}/api/login`, form)
        await this._postLoginUser(answer, answer.body)
        return answer.body
      } catch (failure) {
        return signInFailed(this, failure)
      }
    },

    async loginUserOIDC(form) {
      try {
        this._preLoginUser(form)
        const { status, data, error } = await postByAppType<SignInReply>(this, '/api/sso/oidc/login', form)
        if (error) return signInFailed(this, lostReply().error)
        if (status === 200) {
          await this._postLoginUser({}, data)
          return data
        }
        this.trigger('login-oidc-failure')
        return { ...data, error: data.errorMsg || 'SSO Login failed.' }
      } catch (failure) {
        return signInFailed(this, failure)
      }
    },

    async loginUserSSO(form) {
      try {
        this._preLoginUser(form)
        const { status, data, error } = await postByAppType<SignInReply & { data?: { username?: string } }>(
          this,
          '/api/sso/login',
          form,
        )
        if (error) return signInFailed(this, lostReply().error)
        if (status === 404 && data.error_code === 'NO_ACCOUNT_CONNECTION')
          this.trigger('login-success-sso', { ...form, username: data.data?.username })
        else await this._postLoginUser({}, data)
        return data.data || data.error ? data : { ...data, error: data.errorMsg || sorry }
      } catch (failure) {
        return signInFailed(this, failure)
      }
    },

    async registerUserSSO(form) {
      type Reply = Envelope & { redirectLink?: string }
      const { data, error } = await postByAppType<Reply>(this, '/api/sso/register', form)
      if (error) return lostReply()
      if (!data.redirectLink) return withError(data)
      window.location.href = data.redirectLink
    },

    _preLoginUser(form) {
      const session = readStoredSession()
      const deviceId = session?.deviceId ?? uuid()
      if (!session?.deviceId) this.lastLogin = { ...session, deviceId }
      form.user_device_id = deviceId
    },

    async _postLoginUser({ ok }, body) {
      try {
        const { data } = body
        if (!data || (!ok && body.error)) {
          console.warn('login-failure', body.error)
          return this.trigger('login-failure', body)
        }
        if (data.deactivated || data.deleted) {
          this._keepLastLoginFail = body
          return this.trigger('login-failure', body)
        }
        if (!(await this.giveWayTo(data))) return void this.endSession(data)
        this.setUserObj(data, 'loginUser')
        this.trigger('login-success')
        this.wsConnect('login user', 0)
      } catch (failure) {
        signInFailed(this, failure)
      }
    },

    async giveWayTo({ user_uid }) {
      const isElse = ({ userObj }: { userObj?: OwnUser }) => !!userObj?.token && userObj.user_uid !== user_uid
      if (isElse(this)) {
        const { answer } = this.$prompt.yesNo(
          'Somebody is signed in here already. Sign them out and go on?',
          undefined,
          { while: () => isElse(this) },
        )
        if (!(await answer) && isElse(this)) {
          await this.$router.replace('/')
          return false
        }
      }
      const older = isElse(this) ? this : readStoredSession()
      if (!older?.userObj || !isElse(older)) return true
      if (!this.wsConnected) await this.endSession(older.userObj)
      if (this.userObj.token) await this.userLogout(givingWay)
      return true
    },

    requestResetPassword(form) {
      return post(this, '/api/request-reset-password', form)
    },

    resetPassword(form) {
      return post(this, '/api/reset-password', form)
    },

    validateEmail(code) {
      return post(this, '/api/confirm-email', code)
    },

    changeEmailConfirm(code) {
      return post(this, '/api/change-email-confirm', code)
    },

    getDirectRegoCountry(org_uid) {
      return post(this, '/api/org-country-code', { org_uid })
    },

    appVersions() {
      return httpApi(`${this.config.apiHost}/api/app-versions`)
    },

    async reactivateUser() {
      const user = this._keepLastLoginFail?.data
      if (!user) return { error: sorry }
      if (!(await this.giveWayTo(user))) return {}
      this._keepLastLoginFail = null
      this.setUserObj(user, 'reactivateUser')
      // Sent as soon as the socket is authenticated.
      const reply = this.wsApi('reactivate-user', false)
      this.trigger('login-success')
      this.wsConnect('reactivate user', 0)
      return reply
    },

    deactivateUser: command('deactivate-user'),
    resendEmailConfirm: command('resend-email-confirmation'),

    async userLogout(reason = '') {
      const { token } = this.userObj
      leaving(this).reason = reason
      prepareScreens(() => this.trigger('logout-intent', reason))
      if (token) {
        useEventTracer().trace('userLogout', { reason })
        // Leaves the call, because the others would still see the user in it and could not call them.
        if (this.currentCall) await this.leaveCallHere()
        if (this.wsConnected) await Promise.race([this.wsApi('logout', token), wait(logoutPatience)])
        // Answers that came together with this one are stored first, and then deleted with the rest.
        await wait()
        endStoredSession(token)
      }
      // The page has signed out by itself if the server closed the socket; another user may be here by now.
      if (this.userObj.token === token) await this.postUserLogout(reason)
    },

    async postUserLogout(given = '') {
      const { token } = this.userObj
      const reason = leaving(this).reason ?? given
      leaving(this).reason = undefined
      if (token) leaveStoredSession(token)
      prepareScreens(() => this.trigger('session-ends'))
      try {
        this.enableEventTraces(false, 'postUserLogout', reason)
        this.cleanLocal()
        this.trigger('logout-complete', reason)
        if (reason === 'MICROSOFT_MISMATCH')
          this.$toaster.warn('Microsoft Teams User Mismatch.', { keepAlive: true })
        return true
      } catch (failure) {
        console.error('Signing out failed', failure)
      } finally {
        this.yarv?.close(1000, 'LOGOUT')
        this.wsConnected = false
      }
    },

    async authFetch(path) {
      return safeAddress(await storedFile(this, path))
    },

    authFetchBlob(path) {
      return storedFile(this, path)
    },

    async urlPreview(url) {
      const response = await fetch(`${this.config.apiHost}/api/url-preview?url=${encodeURIComponent(url)}`, {
        headers: { 'x-auth-token': this.userObj.token ?? '' },
      })
      if (!response.ok) throw new Error('There is no preview')
      return response.json()
    },
  },
})
