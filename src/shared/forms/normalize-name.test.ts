import { expect, test } from 'vitest'
import { normalizeName } from './normalize-name'

test.each([
  ["  o'brien-smith  ", "O'brien-smith"],
  ['o’Brien', "O'Brien"],
  ['José', 'José'],
  ['élodie (ICU)!', 'Élodie ICU'],
  ['', ''],
  [null, null],
])('the name %j becomes %j', ($value, name) => {
  const field = { $value }
  normalizeName(field)
  expect(field.$value).toBe(name)
})
