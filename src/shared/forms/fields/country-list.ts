import { countries } from 'countries-list'

/** Loaded with the first field that needs it. */
export interface Country {
  /** ISO 3166-1 alpha-2 code. */
  value: string
  /** Its English name. */
  text: string
  /** Its flag. */
  emoji: string
  /** Its international calling codes. */
  phone: number[]
  /** Its phone numbers can't be told by one calling code. */
  phoneIgnore: boolean
}

/** Nobody has a phone number of these. */
const phoneIgnore = ['AQ']

const regionalIndicatorA = 0x1f1e6

/** Two letters of a special kind make a flag. */
const flagOf = (code: string): string =>
  /^[A-Z]{2}$/.test(code)
    ? String.fromCodePoint(...[...code].map((letter) => regionalIndicatorA + letter.charCodeAt(0) - 65))
    : ''

export const countryList: readonly Country[] = Object.entries(countries)
  .map(([code, { name, phone }]) => ({
    value: code,
    text: name,
    emoji: flagOf(code),
    phone,
    phoneIgnore: phone.length > 1 || phoneIgnore.includes(code),
  }))
  .sort((one, other) => one.text.localeCompare(other.text))

/** Browsers fill in what they take for an address; the invisible marks keep them from it. */
export const parseCountryString = (text: string): string => text.replace('ountr', 'ou\u200cnt\u200cr')
