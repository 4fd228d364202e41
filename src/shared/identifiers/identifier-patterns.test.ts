/*
 * Checks that a pattern built from a preset leads back to that preset and its description, and
 * that limits or patterns that make no sense are reported. With limits 2 and 8, the integer preset
 * goes through the test as ^\d{2,8}$.
 */
import { expect, test } from 'vitest'
import {
  describePattern,
  makePattern,
  optionErrors,
  patternPresets,
  presetOfPattern,
} from './identifier-patterns'

test.each(patternPresets)('$name is recognised by its pattern with any length', (preset) => {
  const pattern = makePattern(preset, { minlength: 2, maxlength: 8 })
  expect(presetOfPattern(pattern)).toBe(preset)
  expect(describePattern({ pattern, minlength: 2, maxlength: 8 })).toBe(`${preset.name}, length 2 - 8`)
})

test.each([
  [{ minlength: 3 }, 'At least 3 characters', {}],
  [{ minlength: 0 }, '', {}],
  [
    { minlength: 9, maxlength: 8 },
    'At least 9 characters',
    { minMaxLength: 'minlength must be less than maxlength' },
  ],
  [{ pattern: '[a-' }, '', { pattern: 'pattern is not valid' }],
])('%j reads "%s"', (options, description, errors) => {
  expect([describePattern(options), optionErrors(options)]).toEqual([description, errors])
})
