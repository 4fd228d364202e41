/*
 * Feeds the text helpers pairs of input and expected output, many of them clinical, where a lost
 * character or a moved number would change the meaning. Most tables cover one direction; emoji
 * marking is also reverted, to show that the stored form leads back to what was typed.
 */
import { expect, test } from 'vitest'
import {
  beginningOf,
  notificationText,
  processEmoji,
  processHtmlTags,
  revertEmoji,
  revertHtmlTags,
  withKnownTags,
} from './text'

// The "!" still counts as emoji-only because it lies just below the excluded range, which starts
// at the double quote; letters, digits and the full stop lie within it.
test.each([
  ['👍', '{emoji:👍}'],
  ['👍 🎉!', '{emoji:👍 🎉!}'],
  ['👍 ok', '👍 ok'],
  ['👍 5', '👍 5'],
  ['👍.', '👍.'],
  ['  ', '  '],
  ['SpO₂ 88', 'SpO₂ 88'],
])('marks emoji-only texts: %s', (text, marked) => {
  expect(processEmoji(text)).toBe(marked)
  expect(revertEmoji(marked)).toBe(text)
})

test('angle brackets survive the way to the server and back', () => {
  expect(processHtmlTags('K+ <3.5 & >5.9')).toBe('K+ &lt;3.5 & &gt;5.9')
  expect(revertHtmlTags('K+ &LT;3.5 &amp; &gt;5.9')).toBe('K+ <3.5 &amp; >5.9')
})

test.each([
  ['@مريم عبد 5 mg now', '@\u2068مريم عبد\u2069 5 mg now'],
  ['@مريم عبد الآن 5', '@مريم عبد الآن 5'],
  ['Drug\tAM\tPM\nMetformin\t\t1 g', 'Drug | AM | PM\nMetformin |  | 1 g'],
])('a notification keeps each dose in its place: %s', (text, shown) => {
  expect(notificationText(text)).toBe(shown)
})

test.each([
  ['Babies <six months: call 000', 'Babies &lt;six months: call 000'],
  ['<b>A&E</b> if K <3 &gt; 2', '<b>A&amp;E</b> if K &lt;3 &gt; 2'],
])('only known tags are markup: %s', (text, markup) => {
  expect(withKnownTags(text)).toBe(markup)
})

// One character more than allowed is taken, then the last number or character is dropped: at 6,
// "Give 10" becomes "Give ", while at 8 "Give 100 " loses just its space.
test.each([
  ['Give 100 mg', 6, 'Give '],
  ['Give 0.5 mg', 6, 'Give '],
  ['Give 100 mg', 8, 'Give 100'],
  ['Give 100', 8, 'Give 100'],
  ['Give more', 6, 'Give m'],
])('"%s" is cut at %i characters, but not within a number', (text, length, beginning) => {
  expect(beginningOf(text, length)).toBe(beginning)
})
