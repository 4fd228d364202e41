/*
 * Checks the exact text of CSV output: single cells that need an apostrophe, quotes or a
 * replacement character, a table that has only a heading, and the forms of times and durations.
 */
import { expect, it } from 'vitest'
import { csvDuration, csvText, csvTime, quoted } from './csv'

it.each([
  ['a formula', '=HYPERLINK("x")', `"'=HYPERLINK(""x"")"`],
  ['a formula behind a sign', '-2+3', "'-2+3"],
  ['a name for a function', '@SUM(A1)', "'@SUM(A1)"],
  ['a formula behind a tab', '\t=1', "'\t=1"],
  ['a negative number', -5, '-5'],
  ['a phone number', '+61 491 570 156', '+61 491 570 156'],
  ['dashes that would be subtracted', '+1-800-555', "'+1-800-555"],
  ['a comma', 'Ward 7, bed 2', '"Ward 7, bed 2"'],
  ['a line break', 'one\ntwo', '"one\ntwo"'],
  ['half an emoji', 'cut \ud83d', 'cut \ufffd'],
  ['a whole emoji', '👍', '👍'],
  ['no', false, 'false'],
  ['nothing', null, ''],
  ['a quoted text', quoted('plain'), '"plain"'],
  ['a quoted formula', quoted('=1'), `"'=1"`],
  ['a quoted empty text', quoted(''), '""'],
  ['a quoted nothing', quoted(undefined), ''],
])('writes %s so that a spreadsheet shows it', (_, cell, text) => {
  expect(csvText(['A'], [[cell]])).toBe(`A\n${text}`)
  // Half a surrogate pair makes encodeURIComponent throw, so each cell must also survive being put
  // into an address.
  expect(() => encodeURIComponent(csvText(['A'], [[cell]]))).not.toThrow()
})

it('quotes a heading with a comma, and writes a table without rows', () => {
  expect(csvText(['IDF: Name, first', 'B'], [])).toBe('"IDF: Name, first",B\n')
})

it('writes times on the 24-hour clock, and durations in words', () => {
  // Months count from zero here, so 2 is the 03 of the expected text.
  const created = new Date(2026, 2, 3, 14, 5, 9).getTime()
  expect(csvTime(created)).toBe('2026/03/03 14:05:09')
  // 59 minutes and 40 seconds are rounded up to the hour, not cut to 59 minutes.
  expect(csvDuration(created, created + 59 * 60_000 + 40_000)).toBe('1 hour')
  expect(csvDuration(created, null)).toBe('')
})
