import { command } from '../command'
import { httpApi } from '../http'
import type { DataOf, Envelope, ReplyOf } from '../protocol'
import type { MFADevice, UserLocation, UserSession } from '../records/own-user'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'
import { isLostReply } from '../socket/messages'
import { wait } from '../wait'

/** The details that a guest gave before becoming a member. */
export interface GuestUpgrade {
  email?: string
  guestEmail?: string
  first_name?: string
  last_name?: string
}

/** Changes to the user's own account: profile, passwords, sessions and second factor. */
export interface AccountStore {
  updateUserProfile(profile: DataOf<'update-profile'>): Promise<ReplyOf<'update-profile'>>
  changePassword(passwords: DataOf<'change-password'>): Promise<Envelope>
  changeEmail(addresses: DataOf<'change-email-request'>): Promise<Envelope>
  userLocationAdd(location: DataOf<'add-user-location'>): Promise<Envelope>
  userLocationRemove(location: UserLocation): Promise<Envelope>
  userLocationPrimary(location: UserLocation): Promise<Envelope>
  /** The picture as a data URL. */
  userAvatar(image: string): Promise<Envelope>
  userSessions(): Promise<Envelope<(UserSession & { isCurrentSession: boolean })[]>>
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
  /** Markup of the picture that an authenticator app scans. */
  userMFAQRCode(): Promise<Envelope<string>>
  qeLog(entry: DataOf<'qe-log'>): Promise<Envelope>
  guestValidateUpgrade(code: string): Promise<Envelope<GuestUpgrade>>
}

/** After a lost answer, checks on the device whether the change was made: a code works only once. */
async function checkDevice(root: Root, reply: Envelope, isDone: (device?: MFADevice) => boolean) {
  for (let tries = 5; tries && isLostReply(reply); tries--) {
    const { data, error } = await root.wsApi('user-mfa-device')
    if (!error) return isDone(data) ? {} : reply
    await wait(2000)
  }
  return reply
}

export const _account = rootMixin<AccountStore>()({
  methods: {
    updateUserProfile: command('update-profile'),
    changePassword: command('change-password'),
    changeEmail: command('change-email-request'),
    userLocationAdd: command('add-user-location'),
    userLocationRemove: command('remove-user-location'),
    userLocationPrimary: command('primary-user-location'),
    userAvatar: command('user-profile-image'),

    async userSessions() {
      const { data, ...reply } = await this.wsApi('my-sessions')
      const own = this.userObj.token ?? ''
      const isOwn = ({ token }: UserSession) => token === own || (token.length > 12 && own.startsWith(token))
      return { ...reply, data: data?.map((session) => ({ ...session, isCurrentSession: isOwn(session) })) }
    },
    expireUserSessions(tokens) {
      return this.wsApi('expire-sessions', [tokens].flat())
    },

    userMFADevice: command('user-mfa-device'),
    async userCreateMFADevice(auth_type) {
      // A new device would replace an active one and its recovery codes.
      const { data, error } = await this.wsApi('user-mfa-device')
      if (error || data?.active) return { error: error ?? 'Multi-factor authentication is enabled already.' }
      return this.wsApi('user-create-mfa-device', { auth_type })
    },
    userUpdateMFADevice: command('user-update-mfa-device', 'mobile_phone_obj'),
    async userActivateMFADevice(token) {
      const reply = await this.wsApi('user-activate-mfa-device', { token })
      // A user who is told of a failure may delete an active device from the phone, and is locked out.
      return checkDevice(this, reply, (device) => !!device?.active)
    },
    async userRemoveMFADevice(token) {
      const reply = await this.wsApi('user-remove-mfa-device', { token })
      return checkDevice(this, reply, (device) => !device)
    },
    userSendMFAToken: command('user-send-mfa-token'),
    userMFAQRCode: command('user-mfa-qr-code'),
    qeLog: command('qe-log'),

    guestValidateUpgrade(code) {
      return httpApi(`${this.config.apiHost}/api/guest-validate-upgrade/${encodeURIComponent(code)}`)
    },
  },
})
