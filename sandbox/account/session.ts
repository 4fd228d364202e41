import type { SessionRequests } from '../../src/core/protocol/session'
import type { OwnUser } from '../../src/core/records/own-user'
import type { KnownUser } from '../../src/core/records/people'
import type { Account } from './accounts'
import { accountByEmail, changeProfile, mailCode, oneTimeCode, profileOf } from './accounts'
import { needsLicence } from './lookups'
import { storeDataUrl } from '../files/media'
import { normalise } from '../guest/guests'
import type { Asker, Handlers, World } from '../world'

const wrongCode = { error: 'This code is not valid.', errors: { token: 'This code is not valid.' } }

/** Whether the code is valid for the account. A recovery code works once. */
export function acceptsCode({ secondFactor }: Account, code = ''): boolean {
  const recovery = secondFactor?.recoveryCodes.indexOf(code) ?? -1
  if (recovery >= 0) secondFactor?.recoveryCodes.splice(recovery, 1)
  return recovery >= 0 || code === oneTimeCode
}

/**
 * Splits a profile into what everybody sees (`known`), what only the profile page shows (`details`) and what
 * only the user sees (`own`).
 */
function splitProfile({
  title_name,
  first_name,
  last_name,
  profession,
  specialty,
  ...rest
}: Partial<OwnUser>) {
  const { about, country, mobile_phone_obj, post_code, license_number } = rest
  const given = <T extends object>(fields: T) =>
    Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Partial<T>
  return {
    known: given({ title_name, first_name, last_name, profession, specialty }) as Partial<KnownUser>,
    details: given({ about: about ?? undefined, country }),
    own: given({
      mobile_phone_obj: mobile_phone_obj?.number ? normalise(mobile_phone_obj) : mobile_phone_obj,
      post_code,
      license_number,
    }),
  }
}

/** Checks the fields that a profile must have. */
function profileErrors({
  first_name,
  last_name,
  profession,
  license_number,
}: OwnUser): Record<string, string> {
  return {
    ...(!first_name?.trim() && { first_name: 'Please enter your first name' }),
    ...(!last_name?.trim() && { last_name: 'Please enter your last name' }),
    ...(needsLicence(profession?.label) &&
      !license_number?.trim() && { license_number: 'Please add your registration number' }),
  }
}

export const sessionHandlers = (world: World): Handlers<SessionRequests> => {
  const accountOf = ({ uid }: Asker) => world.accounts.get(uid)!
  const locationsOf = ({ uid }: Asker) => world.personDetails.get(uid)!.locations
  const changed = (me: Asker) => {
    changeProfile(world, me.uid, {})
    return {}
  }

  return {
    // `server.ts` ends the session after it has sent the answer.
    logout: () => ({}),
    'reactivate-user': (_, me) => {
      changeProfile(world, me.uid, { known: { deactivated: false } })
      return {}
    },
    'deactivate-user': (_, me) => {
      changeProfile(world, me.uid, { known: { deactivated: true } })
      const mine = [...world.sessions].filter(([, session]) => session.user_uid === me.uid)
      setTimeout(() => world.endSessions(mine.map(([token]) => token)))
      return {}
    },
    'resend-email-confirmation': (_, me) => {
      const { email } = accountOf(me)
      mailCode(world, '/confirm-email', { purpose: 'confirm', user_uid: me.uid, email })
      return { message: `We have sent an email to ${email}` }
    },

    'my-profile': (_, me) => ({ data: profileOf(world, me.uid) }),
    'update-profile': (profile, me) => {
      const { known, details, own } = splitProfile(profile)
      const errors = profileErrors({ ...profileOf(world, me.uid), ...profile })
      if (Object.keys(errors).length) return { error: 'Please fix errors', errors }
      Object.assign(world.personDetails.get(me.uid)!, details)
      const registrationStatus = { completed: true }
      return { data: changeProfile(world, me.uid, { known, own: { ...own, registrationStatus } }) }
    },
    'user-profile-image': (image, me) => {
      if (!storeDataUrl(world, `user_profile/${me.uid}`, image)) return { error: 'This is not a picture.' }
      changeProfile(world, me.uid, { known: { image_hash: String(world.now()) } })
      return {}
    },
    'change-password': ({ password, newPassword }, me) => {
      const account = accountOf(me)
      if (password !== account.password)
        return { error: 'Please fix error', errors: { password: 'This is not your current password.' } }
      if (newPassword.length < 10)
        return { error: 'Please fix error', errors: { newPassword: 'Use at least 10 characters.' } }
      account.password = newPassword
      return { message: 'Your password has been changed.' }
    },
    'change-email-request': (form, me) => {
      const email = form.newEmail.trim().toLowerCase()
      if ('password' in form && form.password !== accountOf(me).password)
        return { error: 'This is not your current password.' }
      if (accountByEmail(world, email))
        return { error: 'Please fix error', errors: { email: 'This email address is in use.' } }
      mailCode(world, '/confirm-change-email', { purpose: 'change', user_uid: me.uid, email })
      return { message: `Please confirm the email that we have sent to ${email}` }
    },

    'user-put-user-attr': ({ key, value }, me) => {
      const { own } = accountOf(me)
      own.user_attr = { ...own.user_attr, [key]: value }
      return changed(me)
    },
    'user-remove-user-attr': ({ key }, me) => {
      const { own } = accountOf(me)
      own.user_attr = { ...own.user_attr, [key]: undefined }
      return changed(me)
    },
    'user-settings': (_, me) => ({ data: accountOf(me).settings }),
    'update-user-settings': (changes, me) => {
      Object.assign(accountOf(me).settings, changes)
      const { pause_notifications_timestamp } = changes
      if (pause_notifications_timestamp !== undefined)
        changeProfile(world, me.uid, {
          known: { pause_notifications_timestamp: pause_notifications_timestamp ?? 0 },
        })
      world.push([me.uid], 'user-settings-update', changes)
      return {}
    },

    'add-user-location': ({ mloc_uid, provider_no }, me) => {
      const taken = [...world.personDetails.values()].some(({ locations }) =>
        locations.some((location) => provider_no && location.provider_no === provider_no),
      )
      if (taken) return { error: 'Provider Number is already in use.' }
      const locations = locationsOf(me)
      const { label } = world.places.find((place) => place.mloc_uid === mloc_uid) ?? {}
      locations.push({
        mloc_uid,
        label,
        provider_no,
        primary: !locations.length,
        date_added: world.now(),
      })
      return changed(me)
    },
    'remove-user-location': ({ mloc_uid }, me) => {
      const details = world.personDetails.get(me.uid)!
      details.locations = details.locations.filter((location) => location.mloc_uid !== mloc_uid)
      return changed(me)
    },
    'primary-user-location': ({ mloc_uid }, me) => {
      for (const location of locationsOf(me)) location.primary = location.mloc_uid === mloc_uid
      return changed(me)
    },

    'my-sessions': (_, me) => ({
      data: [...world.sessions].flatMap(([token, { user_uid, ended, ...session }]) =>
        user_uid === me.uid && !ended ? [{ token, ...session }] : [],
      ),
    }),
    'expire-sessions': (tokens, me) => {
      world.endSessions(tokens.filter((token) => world.sessions.get(token)?.user_uid === me.uid))
      return {}
    },

    'user-mfa-device': (_, me) => {
      const { secondFactor } = accountOf(me)
      if (!secondFactor) return {}
      const { auth_type, active, phone } = secondFactor
      return { data: { auth_type, active, mobile_phone: phone && `******${phone.number.slice(-4)}` } }
    },
    'user-create-mfa-device': ({ auth_type }, me) => {
      const recoveryCodes = Array.from({ length: 8 }, () => crypto.randomUUID().slice(0, 8))
      accountOf(me).secondFactor = { auth_type, active: false, recoveryCodes }
      return { data: { secret: 'HARBOURSIDEWARD7' }, recoveryCodes: [...recoveryCodes] }
    },
    'user-update-mfa-device': ({ mobile_phone_obj }, me) => {
      const { secondFactor } = accountOf(me)
      if (!secondFactor) return { error: 'Please choose a method first.' }
      secondFactor.phone = mobile_phone_obj
      world.tell(`Text message to ${mobile_phone_obj.number}: ${oneTimeCode}`)
      return {}
    },
    'user-activate-mfa-device': ({ token }, me) => {
      const { secondFactor } = accountOf(me)
      if (!secondFactor || token !== oneTimeCode) return wrongCode
      secondFactor.active = true
      return changed(me)
    },
    'user-remove-mfa-device': ({ token }, me) => {
      const account = accountOf(me)
      if (account.secondFactor?.active && !acceptsCode(account, token)) return wrongCode
      account.secondFactor = undefined
      return changed(me)
    },
    'user-send-mfa-token': () => {
      world.tell(`Text message: ${oneTimeCode}`)
      return {}
    },
    'user-mfa-qr-code': () => ({
      data: '<svg viewBox="0 0 7 7" width="160"><path d="M0 0h3v3H0zM4 0h3v3H4zM0 4h3v3H0zM4 4h1v1H4zM6 5h1v2H5V6h1z"/></svg>',
    }),

    'qe-log': () => ({}),
    'user-azure-bot-sync': () => ({}),
  }
}
