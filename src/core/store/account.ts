import { accepted, askServer, errorOf, sorry } from '../http'
import type { DataOf, Envelope, ReplyOf } from '../protocol'
import type { UserLocation, UserSession } from '../records/own-user'
import { rootMixin } from '../root-mixin'

/** What a guest who becomes a member has told us already, or why the code is refused. */
export interface GuestUpgrade {
  email?: string
  guestEmail?: string
  first_name?: string
  last_name?: string
  error?: string
}

/** What people do to their own account. */
export interface AccountStore {
  updateUserProfile(profile: DataOf<'update-profile'>): Promise<ReplyOf<'update-profile'>>
  changePassword(passwords: DataOf<'change-password'>): Promise<Envelope>
  changeEmail(addresses: DataOf<'change-email-request'>): Promise<Envelope>
  userLocationAdd(location: DataOf<'add-user-location'>): Promise<Envelope>
  userLocationRemove(location: UserLocation): Promise<Envelope>
  userLocationPrimary(location: UserLocation): Promise<Envelope>
  /** The picture as a data URL. */
  userAvatar(image: string): Promise<Envelope>
  /** Rejects when the request fails. */
  userSessions(): Promise<(UserSession & { isCurrentSession: boolean })[]>
  expireUserSessions(tokens: string | string[]): Promise<Envelope>
  userMFADevice(): Promise<ReplyOf<'user-mfa-device'>>
  userCreateMFADevice(
    auth_type: DataOf<'user-create-mfa-device'>['auth_type'],
  ): Promise<ReplyOf<'user-create-mfa-device'>>
  userUpdateMFADevice(
    mobile_phone_obj: DataOf<'user-update-mfa-device'>['mobile_phone_obj'],
  ): Promise<Envelope>
  userActivateMFADevice(token: string): Promise<Envelope>
  userRemoveMFADevice(token?: string): Promise<Envelope>
  userSendMFAToken(): Promise<Envelope>
  /** Markup of the picture that an authenticator app scans. Rejects when the request fails. */
  userMFAQRCode(): Promise<string>
  qeLog(entry: DataOf<'qe-log'>): Promise<Envelope>
  guestValidateUpgrade(code: string): Promise<GuestUpgrade>
}

export const _account = rootMixin<AccountStore>()({
  methods: {
    updateUserProfile(profile) {
      return this.wsApi('update-profile', profile)
    },
    changePassword(passwords) {
      return this.wsApi('change-password', passwords)
    },
    changeEmail(addresses) {
      return this.wsApi('change-email-request', addresses)
    },
    userLocationAdd(location) {
      return this.wsApi('add-user-location', location)
    },
    userLocationRemove(location) {
      return this.wsApi('remove-user-location', location)
    },
    userLocationPrimary(location) {
      return this.wsApi('primary-user-location', location)
    },
    userAvatar(image) {
      return this.wsApi('user-profile-image', image)
    },

    async userSessions() {
      const sessions = accepted(await this.wsApi('my-sessions')).data ?? []
      const own = this.userObj.token ?? ''
      return sessions.map((session) => {
        const { token } = session
        return { ...session, isCurrentSession: token === own || (token.length > 12 && own.startsWith(token)) }
      })
    },
    expireUserSessions(tokens) {
      return this.wsApi('expire-sessions', [tokens].flat())
    },

    userMFADevice() {
      return this.wsApi('user-mfa-device')
    },
    userCreateMFADevice(auth_type) {
      return this.wsApi('user-create-mfa-device', { auth_type })
    },
    userUpdateMFADevice(mobile_phone_obj) {
      return this.wsApi('user-update-mfa-device', { mobile_phone_obj })
    },
    userActivateMFADevice(token) {
      return this.wsApi('user-activate-mfa-device', { token })
    },
    userRemoveMFADevice(token) {
      return this.wsApi('user-remove-mfa-device', { token })
    },
    userSendMFAToken() {
      return this.wsApi('user-send-mfa-token')
    },
    async userMFAQRCode() {
      return accepted(await this.wsApi('user-mfa-qr-code')).data ?? ''
    },

    qeLog(entry) {
      return this.wsApi('qe-log', entry)
    },

    async guestValidateUpgrade(code) {
      try {
        const url = `${this.config.apiHost}/api/guest-validate-upgrade/${encodeURIComponent(code)}`
        const { ok, body } = await askServer<Envelope<GuestUpgrade>>(url)
        return accepted(body, ok).data ?? { error: sorry }
      } catch (failure) {
        const error = errorOf(failure)
        console.warn('The invitation is not valid:', error)
        return { error }
      }
    },
  },
})
