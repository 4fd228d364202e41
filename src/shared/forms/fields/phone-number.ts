import type { CountryCode, PhoneNumber } from 'libphonenumber-js/max'
import { parsePhoneNumberFromString } from 'libphonenumber-js/max'

/** A parsed phone number. Load this module with `import()`, because its library is large. */
export interface ParsedNumber extends Omit<PhoneNumber, 'isValid'> {
  isValid(isSure?: true): boolean
  /** Valid in the country for which it was parsed. */
  isValidCountry: boolean
  /** Can probably receive text messages. */
  isValidMobile: boolean
}

interface Options {
  defaultCountry?: string | null
  [option: string]: unknown
}

const mobileTypes = ['MOBILE', 'FIXED_LINE_OR_MOBILE', undefined]

/** Parses a phone number. Without a country and a leading "+", the number counts as Australian. */
export function zoziParsePhoneNumber(
  number: string,
  country?: string | Options | null,
): ParsedNumber | undefined {
  const { defaultCountry, ...options } =
    typeof country === 'string' ? { defaultCountry: country } : (country ?? {})
  const code = defaultCountry || (number.startsWith('+') ? undefined : 'AU')
  const parsed = parsePhoneNumberFromString(number, {
    ...options,
    defaultCountry: code as CountryCode | undefined,
    extract: false,
  })
  if (!parsed) return undefined

  const isValid = parsed.isValid()
  const isValidCountry = isValid && parsed.country === code
  return Object.assign(parsed, {
    isValidCountry,
    isValidMobile: (!code || isValidCountry) && mobileTypes.includes(parsed.getType()),
    isValid(isSure?: true) {
      if (!isSure) console.warn('isValidCountry and isValidMobile say more about a phone number than isValid')
      return isValid
    },
  })
}
