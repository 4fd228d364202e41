/*
 * Runs single problems through the same steps as the editor: the identifiers are expanded to rows,
 * checked together, and the first problem found is compared as text. The cases also fix which
 * problem wins when a row has several.
 */
import { expect, test } from 'vitest'
import type { Identifier } from '@/core/records/identifiers'
import { identifierProblems } from './identifier-problems'
import { expandIdentifiers, makeTypesMap } from './identifiers'
import { zoziParsePhoneNumber } from '../forms/fields/phone-number'

/**
 * Has the form of the integer preset, so its error is the description of that preset instead of
 * "Invalid Pattern".
 */
const integer = { pattern: String.raw`^\d{2,4}$`, minlength: 2, maxlength: 4 }
const phone = (code: string, number: string) => ({ type: 'phone', value: { code, number } })
const inRange = { range: ['2000-01-01', '2001-12-31'] as [string, string] }

// The fourth entry says how a missing required value is treated; without it, that is an error. Two
// cases without a label show the order of the checks: a value that breaks its pattern is reported
// before the missing label, but one that is merely too short comes after it, since the minimum
// length is tested last.
test.each<[string, Identifier[], string, string?]>([
  ['labels that look the same', [{ label: 'DOB' }, { label: ' dob ' }], 'Labels must be unique'],
  ['no label', [{}], 'Labels are required'],
  ['no label and a wrong value', [{ value: 'x', adv: integer }], 'Number - Integer, length 2 - 4'],
  ['no label and a short value', [{ value: 'x', adv: { minlength: 3 } }], 'Labels are required'],
  ['a short value', [{ label: 'a', value: 'x', adv: { minlength: 3 } }], 'Must be 3 or more characters'],
  ['an own pattern', [{ label: 'a', value: 'x', adv: { pattern: '^y$' } }], 'Invalid Pattern'],
  ['a required value', [{ label: 'a', required: true }], 'Required field'],
  ['a required value that may wait', [{ label: 'a', required: true }], 'Required field (warning)', 'warn'],
  ['a required value of a template', [{ label: 'a', required: true }], '', 'off'],
  ['a phone without country', [{ label: 'a', ...phone('', '') }], 'Country Code required'],
  ['half a number', [{ label: 'a', ...phone('AU', '12345') }], '12345 is not a valid AU phone number.'],
  [
    'a number of another country',
    [{ label: 'a', ...phone('AU', '+64 21 123 4567') }],
    '+64 21 123 4567 is not a valid AU phone number.',
  ],
  ['part of a date', [{ label: 'a', type: 'date', value: 'Incomplete' }], 'Incomplete Date'],
  [
    'a date too late',
    [{ label: 'a', type: 'date', value: 'Feb 03 2002', adv: inRange }],
    'Jan 01 2000 to Dec 31 2001',
  ],
  ['what the server says', [{ uid: 'refused', label: 'a' }], 'Label is taken'],
])('%s: %j reads "%s"', (_, identifiers, message, required) => {
  const rows = expandIdentifiers(identifiers, makeTypesMap([], identifiers))
  // Given to each case, but it only affects the row whose uid is "refused".
  const serverErrors = [{ uid: 'refused', message: 'Label is taken' }]
  const context = {
    checks: { parse: zoziParsePhoneNumber, keepsToCountry: true },
    required,
    serverErrors,
  }
  // The map keeps the order of the rows, so for two equal labels this is the problem of the first
  // row. Without problems it is undefined and reads as an empty text.
  const [problem] = identifierProblems(rows, context).values()
  expect(problem ? problem.message + (problem.isWarning ? ' (warning)' : '') : '').toBe(message)
})
