import { persist } from '@/core/persist'
import type { GuestAuth } from '@/core/protocol/guests'
import type { PhoneValue } from '@/core/records/identifiers'
import { fieldState, isEmail, isFilled } from '@/shared/forms/form'
import { phone } from '@/shared/forms/fields/phone-rule'
import type { GuestRoot } from '../root'

export interface GuestLoginForm {
  auth_type: GuestAuth['type'] | null
  /** Null until the guest has typed something. */
  email: string | null
  mobile_phone_obj: PhoneValue
  keep_login: boolean
  first_name: string | null
  last_name: string | null
}

const storedAs = 'guestLoginCreds'

export const emptyLoginForm = (): GuestLoginForm => ({
  auth_type: null,
  email: null,
  mobile_phone_obj: { code: null, number: '' },
  keep_login: false,
  first_name: null,
  last_name: null,
})

export const storedLoginForm = (): Partial<GuestLoginForm> =>
  persist.obfuscation.getItem<Partial<GuestLoginForm>>(storedAs) ?? {}

/** Removes the stored form, unless the guest has asked to be remembered on this device. */
export function forgetLoginForm(): void {
  if (!storedLoginForm().keep_login) persist.removeItem(storedAs)
}

/** Gives the state of each field. The contact of a link (`isLocked`) is valid, although partly masked. */
export function loginFormStates(form: GuestLoginForm, isLocked: boolean, hasTried: boolean) {
  const { email, mobile_phone_obj, auth_type } = form
  const isMail = auth_type === 'email_password'
  const isMobile = auth_type === 'mobile_otp'
  const { number, code } = mobile_phone_obj
  const hasValidNumber = !!number && (isLocked || phone(number))
  return {
    email: fieldState(email, {
      required: !isMail || isFilled(email),
      email: !isMail || isLocked || isEmail(email),
    }),
    number: fieldState(number || (hasTried ? '' : null), {
      required: !isMobile || !!number,
      phone: !isMobile || isLocked || phone(number),
    }),
    code: fieldState(code, { required: !isMobile || isLocked || !hasValidNumber || !!code }),
  }
}

const isMasked = (text?: string | null) => !!text?.includes('•')

/** Stores the form for the next visit once the profile has loaded, with the guest's own contacts only. */
export function keepLoginForm(root: GuestRoot, form: GuestLoginForm, canonicalPhone?: PhoneValue): void {
  function keep() {
    forget()
    const { email, mobile_phone_obj } = root.userObj
    const isOwnMail = isMasked(form.email) || form.email?.toLowerCase() === email?.toLowerCase()
    const isOwnPhone = !!canonicalPhone && canonicalPhone.normalized === mobile_phone_obj?.normalized
    const kept: GuestLoginForm = {
      ...form,
      email: (isOwnMail && email) || null,
      mobile_phone_obj: isOwnPhone ? canonicalPhone : { code: null, number: '' },
    }
    persist.obfuscation.setItem(storedAs, kept)
  }
  function forget() {
    root.whenOff(root, 'user-obj-ready', keep)
    root.whenOff(root, 'logout-complete', forget)
  }
  root.when(root, 'user-obj-ready', keep)
  root.when(root, 'logout-complete', forget)
}

/** Lets testers use phone numbers of more countries: "me+Code.FR.DE@…" adds them, on test hosts only. */
export function addCountriesOf(email: string | null, staffDomain: string): boolean {
  const [, codes] = (email?.endsWith(`@${staffDomain}`) && /\+Code\.([A-Z.]+)/.exec(email)) || []
  if (!codes) return false
  persist.obfuscation.setItem('ECK', codes.split('.').filter(Boolean))
  return true
}

const addedCountries = persist.obfuscation.getItem<unknown>('ECK')

/** The countries to whose numbers passcodes are sent. */
export const allowCodes = [
  ...['AU', 'NZ', 'CA', 'US'],
  ...(Array.isArray(addedCountries) ? addedCountries : []).filter((code) => typeof code === 'string' && code),
]
