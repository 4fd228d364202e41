import type { PhoneValue } from '../records/identifiers'
import type { MFADevice, OwnUser, UserLocation, UserSession, UserSettings } from '../records/own-user'
import type { Request } from './envelope'

export interface SessionRequests {
  /** The session token. The server answers first and then closes the socket. */
  logout: Request<string>
  'reactivate-user': Request<false>
  'deactivate-user': Request
  'resend-email-confirmation': Request

  'my-profile': Request<void, OwnUser>
  /** Guests may change only their name. */
  'update-profile': Request<Partial<OwnUser> & { guestNameChange?: boolean }, OwnUser>
  'user-profile-image': Request<string>
  'change-password': Request<{ password: string; newPassword: string }>
  /** The registration wizard sends the old address instead of the password. */
  'change-email-request': Request<
    { newEmail: string; password: string } | { newEmail: string; email: string }
  >

  'user-put-user-attr': Request<{ key: string; value: unknown }>
  'user-remove-user-attr': Request<{ key: string }>
  'user-settings': Request<void, UserSettings>
  'update-user-settings': Request<Partial<UserSettings>>

  'add-user-location': Request<{ mloc_uid: string; provider_no?: string | null }>
  'remove-user-location': Request<UserLocation>
  'primary-user-location': Request<UserLocation>

  'my-sessions': Request<void, UserSession[]>
  'expire-sessions': Request<string[]>

  /** Without a device, the answer has no data. */
  'user-mfa-device': Request<void, MFADevice>
  'user-create-mfa-device': Request<
    { auth_type: MFADevice['auth_type'] },
    { secret: string },
    { recoveryCodes: string[] }
  >
  /** Also sends a code to the number. */
  'user-update-mfa-device': Request<{ mobile_phone_obj: PhoneValue }>
  'user-activate-mfa-device': Request<{ token: string }>
  'user-remove-mfa-device': Request<{ token?: string }>
  'user-send-mfa-token': Request
  /** Markup of the picture that an authenticator app scans. */
  'user-mfa-qr-code': Request<void, string>

  'qe-log': Request<{ activity: string; event_type: string }>
  'user-azure-bot-sync': Request<{ user: unknown; token: string }>
}

export interface SessionPushes {
  /** Session tokens. */
  'sessions-expired': string[]
  'update-user': OwnUser
  'user-settings-update': Partial<UserSettings>
}
