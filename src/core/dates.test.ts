import { describe, expect, it, vi } from 'vitest'
import {
  formatCompactDate,
  formatDateTimeBasic,
  formatRelativeTime,
  formatRelativeTimeVerbose,
  makeDatetimeString,
  makeDatetimeStringSimple,
  makeDistance,
  msToDuration,
} from './dates'

const at = (text: string) => new Date(`2024-03-05T${text}`)

describe('relative times', () => {
  it.each([
    ['10:00:00', '09:59:30', 'just now', 'just now'],
    ['10:00:00', '10:05:59', 'just now', 'just now'],
    ['10:00:00', '10:07:00', '10:07 AM', 'Mar 05 2024 at 10:07 AM'],
    ['10:00:00', '09:59:00', '9:59 AM', '1 minute ago'],
    ['10:00:00', '09:15:00', '9:15 AM', '45 minutes ago'],
    ['10:00:00', '09:00:00', '9:00 AM', '1 hour ago'],
    ['10:00:00', '07:10:00', '7:10 AM', '2 hours ago at 7:10 AM'],
  ])('at %s, %s is "%s" or "%s"', (reference, time, short, verbose) => {
    expect(formatRelativeTime(at(time), at(reference))).toBe(short)
    expect(formatRelativeTimeVerbose(at(time), at(reference))).toBe(verbose)
  })

  it('say "Yesterday" for the day before', () => {
    const evening = new Date('2024-03-04T23:50')
    expect(formatRelativeTime(evening, at('00:05'))).toBe('Mar 04 2024')
    expect(formatRelativeTimeVerbose(evening, at('00:05'))).toBe('Yesterday at 11:50 PM')
    expect(formatRelativeTimeVerbose(new Date('2024-03-03T23:50'), at('00:05'))).toBe(
      'Mar 03 2024 at 11:50 PM',
    )
  })
})

it.each([
  ['a local day', '1951-11-30', 'Nov 30 1951'],
  ['slashes', '1951/11/30', 'Nov 30 1951'],
  ['milliseconds as text', String(at('15:04').getTime()), 'Mar 05 2024'],
  ['the epoch', 0, formatCompactDate(new Date(0))],
  ['nothing', undefined, ''],
  ['no date', 'Incomplete', ''],
])('reads %s', (_, time, expected) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(formatCompactDate(time)).toBe(expected)
})

it('formats times for display and for file names', () => {
  const time = at('15:04:05')
  expect(formatDateTimeBasic(time)).toBe('Mar 05 2024, 3:04 PM')
  expect(makeDatetimeString(time)).toBe('2024/03/05 03:04:05')
  expect(makeDatetimeStringSimple(time)).toBe('20240305_030405')
})

it.each([
  [0, '00:00:01'],
  [60_000, '00:01:01'],
  [3_661_000, '01:01:01'],
  [90_000_000, '01:00:01'],
])('%i ms last %s', (ms, expected) => expect(msToDuration(ms)).toBe(expected))

it.each([
  [0, '0 minutes', { minutes: 0 }],
  [30, '30 minutes', { minutes: 30 }],
  [60, '1 hour', { hours: 1, minutes: 0 }],
  [1440, '1 day', { days: 1, hours: 0, minutes: 0 }],
  [2 * 1440 + 61, '2 days 1 hour 1 minute', { days: 2, hours: 1, minutes: 1 }],
])('%i minutes are "%s"', (minutes, text, record) => {
  const [a, b] = [at('12:00'), new Date(at('12:00').getTime() + minutes * 60_000)]
  expect(makeDistance(b, a)).toBe(text)
  expect(makeDistance(a, b, true)).toEqual(record)
})
