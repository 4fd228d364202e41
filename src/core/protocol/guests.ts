import type { CaseContact, CaseType } from '../records/cases'
import type { OwnUser } from '../records/own-user'
import type { PhoneValue } from '../records/identifiers'
import type { Request } from './envelope'

export interface GuestRequests {
  /** Gives the link with which the guest becomes a member of the network. */
  'guest-upgrade-link': Request<void, unknown, { upgrade_link: string }>
  /** Gives the link that signs a member, who came as a guest, in to the main app. */
  'guest-user-sso-link': Request<void, unknown, { ssoLink: string }>
}

/** What a team's public link shows to every visitor. The fields after the blank line depend on the link. */
export interface PublicTeam {
  team_uid: string
  name: string | null
  availability: string | null
  org_name: string | null
  org_uid: string | null
  org_image_hash: string | null
  team_image_hash: string | null
  /** Where its data is held. */
  region: 'AU' | 'US'
  allow_guest_cases: boolean
  allow_patient_cases: boolean
  allow_outbound_cases: boolean
  disclaimer: string | null
  hide_closed_guest_cases: boolean
  /** The codes of the two kinds of guest chats. */
  _teamTypes: { guest: string; patient: string }
  /** The code of the kind that the team accepts. */
  _teamType: string

  /** The code of the kind that the link asks for. */
  _loginType: string
  _caseType: CaseType | ''
  /** To whom a case was sent; partly masked. */
  caseContact?: CaseContact
}

export type GuestAuth =
  { type: 'email_password'; email: string } | { type: 'mobile_otp'; mobile_phone_obj: PhoneValue }

/** Asks for a passcode. */
export interface GuestSignIn {
  auth: GuestAuth
  first_name?: string | null
  last_name?: string | null
  meta: { keep_login?: boolean; userAgent?: string; [info: string]: unknown }
  /** The team through which the guest came. */
  from?: {
    team_uid: string
    name?: string | null
    org_uid?: string | null
    org_name?: string | null
    link?: string
  }
  guest_outbound_token?: string
}

export interface GuestPasscode {
  otp: string
  user_uid: string
  guest_outbound_token?: string
}

/** What a signed-in guest gets. */
export interface GuestSession extends Pick<
  OwnUser,
  'token' | 'user_uid' | 'first_name' | 'last_name' | 'is_guest'
> {
  auth?: { type: GuestAuth['type'] }
  /** The number as the server stores it. */
  canonicalPhone?: PhoneValue
  /** The chat to open, as a path of the guest app. */
  guest_case_link?: string
}
