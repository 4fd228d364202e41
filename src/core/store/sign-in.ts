import { v4 as uuid } from 'uuid'
import { useEventTracer } from '../event-tracer'
import { useFetchByAppType } from '../fetch-by-app-type'
import type { Answer } from '../http'
import { accepted, askServer, errorOf, jsonHeaders, sorry } from '../http'
import type { Envelope } from '../protocol'
import type { OwnUser } from '../records/own-user'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'
import { readStoredSession } from '../stored-session'
import type { ReportsStore } from './reports'
import { reports } from './reports'

type Form = Record<string, unknown>

/** What the server answers to a sign-in. */
export type SignInReply = Envelope<OwnUser> & {
  mfaTokenRequired?: boolean
  auth_type?: string
  /** Where the code went; all but the last digits are asterisks. */
  mobile_phone?: string
  /** Failed ones since the last success. */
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

/** Calls that run before, beside or after the socket: sign-in, sign-out, media, traces. */
export interface SignInStore extends AccessStore, ReportsStore {}

interface AccessStore {
  /** The last sign-in to a deactivated account, kept for its reactivation. */
  _keepLastLoginFail: SignInReply | null

  /** Throws the server's answer when it refuses. */
  registerUser(form: Form): Promise<Envelope>
  loginAuthType(
    form: Form,
  ): Promise<(Envelope & { type?: 'password-login' | 'sso-login'; ssoLink?: string }) | undefined>
  loginUser(form: Form): Promise<SignInReply | undefined>
  loginUserOIDC(form: Form): Promise<SignInReply | undefined>
  loginUserSSO(form: Form): Promise<SignInReply | undefined>
  registerUserSSO(form: Form): Promise<Envelope | undefined>
  /** Ends the session that this browser holds and gives the form its device id. */
  _preLoginUser(form: Form): Promise<void>
  _postLoginUser(answer: { ok?: boolean }, body: SignInReply): Promise<void>

  requestResetPassword(form: Form): Promise<Envelope>
  resetPassword(form: Form): Promise<Envelope>
  validateEmail(code: string): Promise<Envelope<{ user_uid?: string }>>
  changeEmailConfirm(code: string): Promise<Envelope<{ user_uid?: string }>>
  /** The country of an organisation that people may register with directly. */
  getDirectRegoCountry(org_uid: string): Promise<string | undefined>
  appVersions(): Promise<{ ios?: AppVersion; android?: AppVersion } | undefined>

  reactivateUser(): Promise<void>
  deactivateUser(): Promise<Envelope>
  resendEmailConfirm(): Promise<Envelope>
  /** Signs out on the server, as far as it can be reached, and then here. */
  userLogout(reason?: string): Promise<void>
  /** Signs out here. May run twice. */
  postUserLogout(reason?: string): Promise<true | undefined>

  /** The object URL of a stored file. `path` is its bucket, a slash and its uid. */
  authFetch(path: string): Promise<string>
  authFetchBlob(path: string): Promise<Blob>
  urlPreview(url: string): Promise<unknown>
}

/** How long signing out waits for the server. */
const logoutPatience = 3000

/** What a refused form shows: the server's answer, or any other failure in its own words. */
const refusal = (failure: unknown): Envelope =>
  failure instanceof Error ? { error: failure.message || sorry } : (failure as Envelope)

/** Only the server's own words are shown. */
const plainRefusal = (failure: unknown): Envelope => ({
  error: failure instanceof Error ? sorry : errorOf(failure),
})

const post = async <T extends Envelope>(root: Root, path: string, data: unknown): Promise<T> => {
  const { ok, body } = await askServer<T>(root.config.apiHost + path, data)
  return accepted(body, ok)
}

const postByAppType = <T>(root: Root, path: string, data: unknown) =>
  useFetchByAppType(root.config)<T>(root.config.apiHost + path, {
    method: 'POST',
    headers: jsonHeaders,
    data,
  })

const storedFile = async (root: Root, path: string): Promise<Blob> => {
  const response = await fetch(`${root.config.apiHost}/store/media/${path}`, {
    headers: { 'x-auth-token': root.userObj.token ?? '' },
    mode: 'cors',
    cache: 'force-cache',
  })
  if (!response.ok) throw new Error('The file could not be loaded')
  return response.blob()
}

/** A failed sign-in may mean that the server is in maintenance. */
const signInFailed = (root: Root, failure: unknown): undefined => {
  void root.serverStatusCheck()
  console.warn('Signing in failed:', errorOf(failure))
}

export const signIn = rootMixin<AccessStore>()({
  mixins: [reports],

  ofUser: () => ({ _keepLastLoginFail: null }),

  methods: {
    async registerUser(form) {
      try {
        return await post(this, '/api/register-lite', form)
      } catch (failure) {
        throw refusal(failure)
      }
    },

    async loginAuthType(form) {
      try {
        return await post(this, '/api/login-auth-check', form)
      } catch (failure) {
        if (failure instanceof Error) return signInFailed(this, failure)
        this.$toaster.error(errorOf(failure) ?? sorry)
      }
    },

    async loginUser(form) {
      try {
        await this._preLoginUser(form)
        const answer: Answer<SignInReply> = await askServer(`${this.config.apiHost}/api/login`, form)
        await this._postLoginUser(answer, answer.body)
        return answer.body
      } catch (failure) {
        return signInFailed(this, failure)
      }
    },

    async loginUserOIDC(form) {
      try {
        await this._preLoginUser(form)
        const { status, data } = await postByAppType<SignInReply>(this, '/api/sso/oidc/login', form)
        if (status === 200) {
          await this._postLoginUser({}, data)
          return data
        }
        this.$toaster.error(data.errorMsg || 'SSO Login failed.')
        this.trigger('login-oidc-failure')
      } catch (failure) {
        return signInFailed(this, failure)
      }
    },

    async loginUserSSO(form) {
      try {
        await this._preLoginUser(form)
        const { status, data } = await postByAppType<SignInReply & { data?: { username?: string } }>(
          this,
          '/api/sso/login',
          form,
        )
        if (status === 404 && data.error_code === 'NO_ACCOUNT_CONNECTION')
          this.trigger('login-success-sso', { ...form, username: data.data?.username })
        else await this._postLoginUser({}, data)
        return data
      } catch (failure) {
        return signInFailed(this, failure)
      }
    },

    async registerUserSSO(form) {
      try {
        const { data, error } = await postByAppType<Envelope & { redirectLink?: string }>(
          this,
          '/api/sso/register',
          form,
        )
        if (error || data.error) throw error ?? data
        if (!data.redirectLink) return data
        window.location.href = data.redirectLink
      } catch (failure) {
        console.warn('Registering failed:', errorOf(failure))
      }
    },

    async _preLoginUser(form) {
      const stored = readStoredSession()?.userObj
      if (!this.userObj.token && stored?.token) this.setUserObj(stored, 'pre-login clean up')
      if (this.userObj.token) await this.userLogout('clean up on login')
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
        this.setUserObj(data, 'loginUser')
        this.trigger('login-success')
        this.wsConnect('login user')
      } catch (failure) {
        signInFailed(this, failure)
      }
    },

    async requestResetPassword(form) {
      try {
        return await post(this, '/api/request-reset-password', form)
      } catch (failure) {
        void this.serverStatusCheck()
        throw plainRefusal(failure)
      }
    },

    async resetPassword(form) {
      try {
        return await post(this, '/api/reset-password', form)
      } catch (failure) {
        void this.serverStatusCheck()
        throw refusal(failure)
      }
    },

    async validateEmail(code) {
      try {
        return await post(this, '/api/confirm-email', code)
      } catch (failure) {
        throw plainRefusal(failure)
      }
    },

    async changeEmailConfirm(code) {
      try {
        return await post(this, '/api/change-email-confirm', code)
      } catch (failure) {
        throw plainRefusal(failure)
      }
    },

    async getDirectRegoCountry(org_uid) {
      try {
        return (await post<Envelope<string>>(this, '/api/org-country-code', { org_uid })).data
      } catch (failure) {
        console.warn('The country is not known:', errorOf(failure))
      }
    },

    async appVersions() {
      try {
        const { ok, body } = await askServer(`${this.config.apiHost}/api/app-versions`)
        return accepted(body, ok) as object
      } catch (failure) {
        console.warn('The versions of the app are not known:', errorOf(failure))
      }
    },

    async reactivateUser() {
      const user = this._keepLastLoginFail?.data
      if (!user) return
      this._keepLastLoginFail = null
      this.setUserObj(user, 'reactivateUser')
      // Leaves when the socket is authenticated.
      void this.wsApi('reactivate-user', false).then((reply) => this.succeeded(reply))
      this.trigger('login-success')
      this.wsConnect('reactivate user')
    },

    deactivateUser() {
      return this.wsApi('deactivate-user')
    },

    resendEmailConfirm() {
      return this.wsApi('resend-email-confirmation')
    },

    async userLogout(reason = '') {
      const { token } = this.userObj
      try {
        this.trigger('logout-intent')
      } catch (failure) {
        console.error('A screen could not prepare for signing out', failure)
      }
      if (token) {
        useEventTracer().trace('userLogout', { reason })
        const patience = new Promise((resolve) => setTimeout(resolve, logoutPatience))
        if (this.wsConnected) await Promise.race([this.wsApi('logout', token), patience])
      }
      // The server's closing of the socket may have signed us out already, and somebody else in.
      if (this.userObj.token === token) await this.postUserLogout(reason)
    },

    async postUserLogout(reason = '') {
      try {
        this.enableEventTraces(false, 'postUserLogout', reason)
        this.cleanLocal()
        this.trigger('logout-complete', reason)
        if (reason === 'MICROSOFT_MISMATCH') this.$toaster.warn('Microsoft Teams User Mismatch.')
        return true
      } catch (failure) {
        console.error('Signing out failed', failure)
      } finally {
        this.yarv?.close(1000, 'LOGOUT')
        this.wsConnected = false
      }
    },

    async authFetch(path) {
      return URL.createObjectURL(await storedFile(this, path))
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
