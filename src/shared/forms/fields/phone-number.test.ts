import { expect, test } from 'vitest'
import { zoziParsePhoneNumber } from './phone-number'
import { phone } from './phone-rule'

test.each<
  [number: string, country: string | undefined, found?: [country: string, valid: boolean, mobile: boolean]]
>([
  ['0491 570 156', undefined, ['AU', true, true]],
  ['0491 570 156', 'NZ', ['NZ', false, false]],
  ['02 9374 4000', 'AU', ['AU', true, false]],
  ['+64 21 123 4567', undefined, ['NZ', false, true]],
  ['+64 21 123 4567', 'AU', ['NZ', false, false]],
  ['call 0491 570 156', 'AU'],
])('parses %s for the country %s', (number, country, found) => {
  const parsed = zoziParsePhoneNumber(number, country)
  expect(parsed && [parsed.country, parsed.isValidCountry, parsed.isValidMobile]).toEqual(found)
})

test.each([
  ['', true],
  ['0491 570 156', true],
  ['(312) 555-0148', true],
  ['312-555-0148', true],
  ['0491-570-156', true],
  ['12-34-56-78', false],
  ['12345', false],
])('a form takes "%s" for a phone number: %s', (number, isTaken) => {
  expect(phone(number)).toBe(isTaken)
})
