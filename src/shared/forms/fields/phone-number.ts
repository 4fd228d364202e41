import type { CountryCode, PhoneNumber } from 'libphonenumber-js/max'
import { parsePhoneNumberFromString } from 'libphonenumber-js/max'

/** It knows the numbers of the whole world and weighs as much: load it with `import()` when a number is to be judged. */
export interface ParsedNumber extends Omit<PhoneNumber, 'isValid'> {
  isValid(isSure?: true): boolean
  /** A number of the country that it was read for. */
  isValidCountry: boolean
  /** Text messages may arrive. */
  isValidMobile: boolean
}

interface Options {
  defaultCountry?: string | null
  [option: string]: unknown
}

const mobileTypes = ['MOBILE', 'FIXED_LINE_OR_MOBILE', undefined]

/** Reads a number as somebody typed it. Without a country and a leading "+" it is an Australian one. */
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
