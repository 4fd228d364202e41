import { expect, test } from 'vitest'
import { processEmoji, processHtmlTags, revertEmoji, revertHtmlTags } from './text'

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
