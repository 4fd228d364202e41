/*
 * Checks which texts count as a provider number, with an empty field accepted.
 */
import { expect, test } from 'vitest'
import { isProviderNumber } from './provider-number'

test('a provider number is 3 to 6 digits and two characters', () => {
  const wrong = ['12AB', '1234', 'A12345', '1234AB1', '1234 AB', '1234567AB']
  // Eight digits pass, because the last two characters may be digits too: `123456`, then `78`.
  expect(['', null, '123456AB', '1234A1', '123aa', '12345678'].every(isProviderNumber)).toBe(true)
  expect(wrong.filter(isProviderNumber)).toEqual([])
})
