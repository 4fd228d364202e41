import { subYears } from 'date-fns'
import { formatCompactDate, formatDateForInput } from '@/core/dates'
import type { DateEnd, IdentifierOptions } from '@/core/records/identifiers'

/** The first and last allowed days as "yyyy-MM-dd"; an open end is empty. */
export interface DateRange {
  from: string
  to: string
  /** Describes the range to the user. */
  message: string
}

const isGiven = (end: unknown): end is string | number => typeof end === 'string' || typeof end === 'number'
const dayOf = (end: unknown) => (isGiven(end) && /\d/.test(String(end)) ? formatDateForInput(end) : '')

function messageOf(from: string, to: string): string {
  const [first, last] = [from, to].map(formatCompactDate)
  if (first && last) return first === last ? `Exactly ${first}` : `${first} to ${last}`
  if (first) return `${first} to any`
  return last ? `Any until ${last}` : ''
}

function ageOf(end: DateEnd | undefined): number | undefined {
  const age = isGiven(end) ? Number.parseInt(String(end)) : Number.NaN
  return Number.isNaN(age) ? undefined : age
}

function readAgeRange(ends: DateEnd[]): DateRange | undefined {
  const highest = ageOf(ends[1])
  const lowest = ageOf(ends[0]) ?? (highest === undefined ? undefined : 0)
  if (lowest === undefined) return undefined
  const youngest = Math.max(lowest, 0)
  const now = new Date()
  const from = highest === undefined ? '' : formatDateForInput(subYears(now, highest + 1))
  const to = formatDateForInput(subYears(now, youngest))
  const ages = youngest === highest ? youngest : `${youngest} to ${highest ?? 'any'}`
  return { from, to, message: `${messageOf(from, to)} (Age ${ages})` }
}

/** Reads a range of dates or ages. Gives undefined if it is empty or invalid. */
export function readDateRange(
  range: IdentifierOptions['range'],
  rangeType?: string | null,
): DateRange | undefined {
  if (!Array.isArray(range)) return undefined
  if (rangeType === 'age') return readAgeRange(range)
  const [from = '', to = ''] = range.map(dayOf)
  if ((!from && !to) || (from && to && from > to)) return undefined
  return { from, to, message: messageOf(from, to) }
}

/** Whether a date, given as "yyyy-MM-dd", is in the range. */
export const isInRange = (date: string, { from, to }: DateRange): boolean =>
  date >= from && (!to || date <= to)
