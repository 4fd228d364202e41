import { countries } from 'countries-list'

/** A country that can be selected. */
export interface Country {
  /** ISO 3166-1 alpha-2 code. */
  value: string
  /** Its English name. */
  text: string
  /** Its flag. */
  emoji: string
  /** Its international calling codes. */
  phone: number[]
  /** The country has several calling codes or no phone numbers. */
  phoneIgnore: boolean
}

/** Countries without phone numbers. */
const phoneIgnore = ['AQ']

const regionalIndicatorA = 0x1f1e6

/** Gives the flag of a country, which consists of two regional indicator symbols. */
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

/** Adds invisible characters to the word "country", because browsers would fill in the user's own address. */
export const parseCountryString = (text: string): string => text.replace('ountr', 'ou\u200cnt\u200cr')
