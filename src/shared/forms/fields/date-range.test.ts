import { beforeEach, expect, test, vi } from 'vitest'
import type { IdentifierOptions } from '@/core/records/identifiers'
import { isInRange, readDateRange } from './date-range'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 11, 23, 9) }))

test.each<[range: unknown, type: string | null, message?: string, inside?: string, outside?: string]>([
  [['2000-01-01', '2001-12-31'], null, 'Jan 01 2000 to Dec 31 2001', '2001-12-31', '2002-01-01'],
  [[null, '2001-12-31'], null, 'Any until Dec 31 2001', '1900-01-01', '2002-01-01'],
  [['2000-01-01', null], null, 'Jan 01 2000 to any', '2000-01-01', '1999-12-31'],
  [['2000-01-01', '2000-01-01'], null, 'Exactly Jan 01 2000', '2000-01-01', '2000-01-02'],
  [['2001-12-31', '2000-01-01'], null],
  [['abc', []], null],
  [null, 'age'],
  [[0, 120], 'age', 'Dec 23 1905 to Dec 23 2026 (Age 0 to 120)', '2026-12-23', '2026-12-24'],
  [[5, 5], 'age', 'Dec 23 2020 to Dec 23 2021 (Age 5)', '2021-12-23', '2021-12-24'],
  [[-1, 5], 'age', 'Dec 23 2020 to Dec 23 2026 (Age 0 to 5)', '2025-01-01', '2020-12-22'],
  [[1, null], 'age', 'Any until Dec 23 2025 (Age 1 to any)', '1900-01-01', '2026-01-01'],
])('the range %j of type %s lets the right dates pass', (given, type, message, inside, outside) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const range = readDateRange(given as IdentifierOptions['range'], type)
  expect(range?.message).toBe(message)
  if (range) expect([inside, outside].map((date) => isInRange(date!, range))).toEqual([true, false])
})
