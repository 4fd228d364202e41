/*
 * Signs guests in over HTTP, by passcode or by a link, and shows them a team's public details
 * beforehand. Asking for a code stores a passcode under the guest's uid; entering it checks and
 * deletes that passcode and starts a session. Both steps count attempts in `world.guestAttempts`
 * under separate keys. A token from a link leads to the case that was sent to the guest, and the
 * session then carries the path of its chat.
 */
import type { GuestPasscode, GuestSession, GuestSignIn, PublicTeam } from '../../src/core/protocol/guests'
import type { CaseContact } from '../../src/core/records/cases'
import type { KnownTeam } from '../../src/core/records/teams'
import { oneTimeCode, profileOf, startSession } from '../account/accounts'
import type { SandboxCase } from '../cases/case-records'
import { allCasesOf } from '../cases/case-records'
import { guestAt, loginKeyOf, outboundTokenOf, teamRegion } from './guests'
import type { Routes } from '../http'
import { hereIs } from '../places'
import type { World } from '../world'

const minutes = 60_000
const mostAttempts = 5
const kinds = { guest: 'GUEST_TEAMS', patient: 'PATIENT_CASES' }

/**
 * `errors` is left out entirely if there are none; its keys are the names of the form fields.
 */
const refuse = (error: string, errors?: Record<string, unknown>, status = 400) => ({
  status,
  body: { error, ...(errors && { errors }) },
})

/** Gives the case that was sent to a guest with this token in its link. */
const sentCase = (world: World, token: unknown): SandboxCase | undefined =>
  token ? [...world.cases.values()].find((one) => one.guest_uid && outboundTokenOf(one) === token) : undefined

const chatPath = ({ team_uid, group_uid }: SandboxCase) => `/chat/${team_uid}/${group_uid}`

/**
 * Each call starts a new session. The path of `sent` goes into the answer unchecked, so callers
 * must make sure that the case belongs to this user.
 */
function sessionFor(world: World, user_uid: string, userAgent?: string, sent?: SandboxCase): GuestSession {
  const { first_name, last_name, is_guest, mobile_phone_obj } = profileOf(world, user_uid)
  return {
    token: startSession(world, user_uid, userAgent),
    user_uid,
    first_name,
    last_name,
    is_guest,
    ...(mobile_phone_obj && { canonicalPhone: mobile_phone_obj }),
    ...(sent && { guest_case_link: chatPath(sent) }),
  }
}

/**
 * Keeps the first and the last three characters: "0205550134" becomes "0••••••134", with the
 * length unchanged.
 */
const masked = (text: string) => text[0] + '•'.repeat(Math.max(0, text.length - 4)) + text.slice(-3)

/** Masks a guest's address or number so that only the guest recognises it. */
function maskContact({ email, mobile_phone_obj: phone, first_name, last_name }: CaseContact): CaseContact {
  const [name = '', domain] = email?.split('@') ?? []
  return {
    first_name,
    last_name,
    ...(email && { email: `${masked(name)}@${domain}` }),
    ...(phone && {
      mobile_phone_obj: { code: phone.code, number: masked(phone.number), normalized: masked(phone.number) },
    }),
  }
}

/**
 * A team that allows both kinds counts as a patient team.
 */
const kindOf = ({ allow_patient_cases, allow_guest_cases }: KnownTeam): keyof typeof kinds | undefined =>
  allow_patient_cases ? 'patient' : allow_guest_cases ? 'guest' : undefined

function publicTeam(world: World, team: KnownTeam, group_uid?: string): PublicTeam {
  const org = world.orgs.get(team.org_uid ?? '')
  // `group_uid` comes from the link and is either the uid of a case or one of the words "new" and
  // "patient". A case is only used if it belongs to this team.
  const one = allCasesOf(world, group_uid ?? '').find(({ team_uid }) => team_uid === team.team_uid)
  const kind = kindOf(team)
  // What the link asks for can differ from what the team is: "new" on a patient team gives the
  // login type GUEST_TEAMS beside the team type PATIENT_CASES. With neither a case nor one of the
  // two words, login type and case type stay empty.
  const asked = one ? kind : group_uid === 'patient' ? 'patient' : group_uid === 'new' ? 'guest' : undefined
  const newCase = asked === 'patient' ? 'GUEST_PATIENT_INBOUND' : 'GUEST_INBOUND'
  return {
    team_uid: team.team_uid,
    name: team.name,
    availability: team.availability,
    org_name: org?.record.org_name ?? null,
    org_uid: team.org_uid,
    org_image_hash: org?.record.image_hash ?? null,
    team_image_hash: team.image_hash,
    region: teamRegion(world, team),
    allow_guest_cases: !!team.allow_guest_cases,
    allow_patient_cases: !!team.allow_patient_cases,
    allow_outbound_cases: !!team.allow_outbound_cases,
    disclaimer: team.disclaimer ?? null,
    hide_closed_guest_cases: team.hide_closed_guest_cases,
    _teamTypes: kinds,
    _teamType: kind ? kinds[kind] : '',
    _loginType: asked ? kinds[asked] : '',
    _caseType: one?.case_type ?? (asked ? newCase : ''),
    ...(one?.case_contact && { caseContact: maskContact(one.case_contact) }),
  }
}

/**
 * Counts an attempt to request or enter a code, and tells whether there were too many in the past five
 * minutes.
 */
function isTooMany(world: World, key: string): boolean {
  // Times older than the window are dropped as the list is written back. The current attempt is
  // added even if it is refused, so five attempts pass, the sixth is refused, and trying on
  // prolongs the wait.
  const recent = (world.guestAttempts.get(key) ?? []).filter((time) => time > world.now() - 5 * minutes)
  world.guestAttempts.set(key, [...recent, world.now()])
  return recent.length >= mostAttempts
}
const tooMany = refuse('Too many attempts. Please wait 5 minutes.', { attemptLimit: true }, 429)

/** The requests of the guest app that work without a session. */
export const guestRoutes: Routes = {
  'GET /api/ip-country-code': ({ world }) => ({ body: { countryCode: hereIs(world) } }),

  'GET /api/guest-team-public/': ({ world, rest: [team_uid = '', group_uid] }) => {
    const team = world.teams.get(team_uid)
    // Unknown, deleted and individual teams get the same answer, so a caller cannot tell them
    // apart.
    if (!team || team.deleted || team.individual_uid) return refuse('Team not found', undefined, 404)
    return { body: { data: publicTeam(world, team, group_uid) } }
  },

  'POST /api/register-guest': ({ world, body }) => {
    const { auth, from, first_name, last_name, guest_outbound_token } = body as GuestSignIn
    const team = world.teams.get(from?.team_uid ?? '')
    // The region is only checked for a known team; without one, the sign-in goes on.
    if (team && teamRegion(world, team) !== hereIs(world))
      return refuse('This team is served in another region.')

    const sent = sentCase(world, guest_outbound_token)
    // A token that leads to no case ends the request here, instead of continuing as an ordinary
    // sign-in.
    if (guest_outbound_token && !sent) return refuse('This link is not valid any more.')
    // Trimmed and in lower case, so that different spellings of one address reach `guestAt` in the
    // same form.
    const email = 'email' in auth ? auth.email.trim().toLowerCase() : undefined
    const phone = 'mobile_phone_obj' in auth ? auth.mobile_phone_obj : undefined
    // Skipped for a sent case, because the guest is then known from the case and not from the
    // address.
    if (!sent && auth.type === 'email_password' && !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email ?? ''))
      return refuse('Please fix errors', { email: 'must be a valid email' })
    // Only digits count: "555-0134" has 7 and is refused.
    if (!sent && auth.type === 'mobile_otp' && (phone?.number.replace(/\D/g, '').length ?? 0) < 8)
      return refuse('Please fix errors', { mobile_phone_obj: 'must be a valid phone number' })

    const isPatient = !!team?.allow_patient_cases
    const names = { first_name: first_name ?? undefined, last_name: last_name ?? undefined }
    const user_uid =
      sent?.guest_uid ?? guestAt(world, { email, mobile_phone_obj: phone, ...names }, isPatient)
    // Needs the uid, as attempts are counted per guest. It comes before the passcode is stored, so
    // a refused request leaves an earlier code and its time as they were.
    if (isTooMany(world, `send:${user_uid}`)) return tooMany
    // Replaces an earlier entry, so the ten minutes start again.
    world.passcodes.set(user_uid, { sentAt: world.now() })
    world.tell(`Passcode for ${email ?? phone?.number}: ${oneTimeCode}`)
    return { body: { data: { user_uid } } }
  },

  'POST /api/guest-login-validate-otp': ({ world, body }) => {
    const { otp, user_uid, guest_outbound_token } = body as GuestPasscode
    const passcode = world.passcodes.get(user_uid)
    if (!passcode) return refuse('Please ask for a new code.', { otp: 'Please ask for a new code.' })
    // Comes before the comparison, so even the right code is refused once it is more than ten
    // minutes old.
    if (world.now() - passcode.sentAt > 10 * minutes)
      return refuse('Please fix error', { otp: 'Your code has expired, please ask for a new one.' })
    // `otp` may arrive as a number or with spaces around it. Only wrong codes are counted here:
    // the first five within the window are called invalid, the sixth gets status 429.
    if (String(otp).trim() !== oneTimeCode)
      return isTooMany(world, `try:${user_uid}`)
        ? tooMany
        : refuse('Please fix error', { otp: 'This code is not valid.' })

    // The code works once; signing in again takes a new request.
    world.passcodes.delete(user_uid)
    world.guestAttempts.clear()
    const sent = sentCase(world, guest_outbound_token)
    // A token for somebody else's case does not stop the sign-in; the session merely lacks the
    // link to the chat.
    const session = sessionFor(world, user_uid, undefined, sent?.guest_uid === user_uid ? sent : undefined)
    // Derived from the profile: a guest with a phone number counts as signed in by phone.
    const type = session.canonicalPhone ? 'mobile_otp' : 'email_password'
    return { body: { data: { ...session, auth: { type } } } }
  },

  /** Signs in a guest who opens the link in a message. */
  'GET /api/guest-validate-login/': ({ world, rest: [key] }) => {
    // The key is computed for one account after another until it matches, so no table of keys is
    // needed.
    const uid = [...world.accounts.keys()].find((known) => loginKeyOf(known) === key)
    return uid ? { body: { data: sessionFor(world, uid) } } : refuse('This link is not valid any more.')
  },

  'GET /api/guest-validate-outbound-token/': ({ world, uid, rest: [token] }) => {
    const sent = sentCase(world, token)
    // An unknown token and one for another guest get the same refusal.
    return sent && uid === sent.guest_uid
      ? { body: { guest_case_link: chatPath(sent) } }
      : refuse('This link belongs to somebody else.', undefined, 403)
  },
}
