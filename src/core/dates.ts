import { isSameDay, isValid, parseISO, subDays } from 'date-fns'

/** Epoch milliseconds (number or text), a date or an ISO 8601 text. A text without a time is a local day. */
export type TimeLike = number | string | Date | false | null | undefined

function readTime(time: TimeLike): Date | undefined {
  if (time === undefined || time === null || time === false || time === '') return undefined
  const isNumeric = typeof time !== 'string' || /^\d+$/.test(time)
  const date = isNumeric
    ? new Date(time instanceof Date ? time : Number(time))
    : parseISO(time.replaceAll('/', '-'))
  if (isValid(date)) return date
  console.warn('This is no readable time')
  return undefined
}

/** Gives the calendar day of an ISO 8601 text without its time, so that no time zone shifts it. */
export const dayOf = (text: string): string => /^\d{4}-\d\d-\d\d/.exec(text)?.[0] ?? text

export const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']
const padded = (value: number) => String(value).padStart(2, '0')

/** The supported fields of a date pattern. The formatter of date-fns would add 8 KB. */
const fields: Record<string, (date: Date) => string | number> = {
  yyyy: (date) => date.getFullYear(),
  MMM: (date) => months[date.getMonth()]!,
  MM: (date) => padded(date.getMonth() + 1),
  dd: (date) => padded(date.getDate()),
  d: (date) => date.getDate(),
  HH: (date) => padded(date.getHours()),
  hh: (date) => padded(date.getHours() % 12 || 12),
  h: (date) => date.getHours() % 12 || 12,
  mm: (date) => padded(date.getMinutes()),
  ss: (date) => padded(date.getSeconds()),
  a: (date) => (date.getHours() < 12 ? 'AM' : 'PM'),
}

/** Makes a formatter for the pattern. It gives an empty text if the time is missing or unreadable. */
export const formatter =
  (pattern: string) =>
  (time: TimeLike): string => {
    const date = readTime(time)
    return date ? pattern.replace(/([a-z])\1*/gi, (field) => String(fields[field]?.(date) ?? field)) : ''
  }

export const formatCompactDate = formatter('MMM dd yyyy')
export const formatDateBasic = formatCompactDate
export const formatTimeBasic = formatter('h:mm a')
export const formatDateTimeBasic = formatter('MMM dd yyyy, h:mm a')
/** The format that the value of a date input has. */
export const formatDateForInput = formatter('yyyy-MM-dd')

/** Converts a date in the format of `formatCompactDate` to the value of a date input. */
export function readCompactDate(text: string): string {
  const [, month = '', day, year] = /^([A-Z][a-z]{2}) (\d\d) (\d{4})$/.exec(text) ?? []
  const index = months.indexOf(month)
  return index < 0 ? '' : `${year}-${padded(index + 1)}-${day}`
}
export const makeDatetimeString = formatter('yyyy/MM/dd hh:mm:ss')
/** For file names. */
export const makeDatetimeStringSimple = formatter('yyyyMMdd_hhmmss')

export const formatDateAtTimeTemplate = '{date} at {time}'

export const formatRelativeTimeTemplates = {
  justNow: 'just now',
  min: '{n} minute ago',
  mins: '{n} minutes ago',
  hour: '{n} hour ago',
  hours: '{n} hours ago at {time}',
  yesterday: 'Yesterday at {time}',
  date: formatDateAtTimeTemplate,
}

export const formatDateAtTime = (time: TimeLike, template = formatDateAtTimeTemplate): string =>
  template.replace('{date}', formatDateBasic(time)).replace('{time}', formatTimeBasic(time))

const minute = 60_000
const minutesSince = (time: Date, reference: TimeLike) =>
  Math.trunc((Number(reference) - time.getTime()) / minute)

/** Whether a time lies in the future only because the clocks of server and device differ. */
const isDrift = (minutes: number) => minutes < 0 && minutes >= -5

export function formatRelativeTime(time: TimeLike, reference: number | Date = Date.now()): string {
  const date = readTime(time)
  if (!date) return ''
  const minutes = minutesSince(date, reference)
  if (minutes === 0 || isDrift(minutes)) return formatRelativeTimeTemplates.justNow
  return isSameDay(date, reference) ? formatTimeBasic(date) : formatCompactDate(date)
}

export function formatRelativeTimeVerbose(
  time: TimeLike,
  reference: number | Date = Date.now(),
  templates = formatRelativeTimeTemplates,
): string {
  const date = readTime(time)
  if (!date) return ''
  const minutes = minutesSince(date, reference)
  if (isDrift(minutes)) return formatRelativeTimeTemplates.justNow
  if (minutes < 0) return formatDateAtTime(date)

  const fill = (template: string, n = 0) =>
    template.replace('{n}', String(n)).replace('{time}', formatTimeBasic(date))
  if (minutes === 0) return fill(templates.justNow)
  if (isSameDay(date, reference)) {
    const hours = Math.trunc(minutes / 60)
    if (hours) return fill(hours === 1 ? templates.hour : templates.hours, hours)
    return fill(minutes === 1 ? templates.min : templates.mins, minutes)
  }
  if (isSameDay(date, subDays(reference, 1))) return fill(templates.yesterday)
  return formatDateAtTime(date, templates.date)
}

/** Gives hours, minutes and seconds, at least one second. Whole days are left out. */
export function msToDuration(milliseconds: number): string {
  const seconds = Math.floor(milliseconds / 1000)
  const fields = [Math.floor(seconds / 3600) % 24, Math.floor(seconds / 60) % 60, Math.max(1, seconds % 60)]
  return fields.map(padded).join(':')
}

export interface Distance {
  /** Missing below 24 hours. */
  days?: number
  /** Missing below 60 minutes. */
  hours?: number
  minutes: number
}

/** Gives the local time (ms), so that a day on which summer time starts or ends has 24 hours. */
const wallTime = (time: number | Date) => {
  const date = new Date(time)
  return date.getTime() - date.getTimezoneOffset() * minute
}

function distanceOf(milliseconds: number): Distance {
  const total = Math.round(Math.abs(milliseconds) / minute)
  const hours = Math.floor(total / 60)
  return {
    ...(hours > 23 && { days: Math.floor(hours / 24) }),
    ...(hours > 0 && { hours: hours % 24 }),
    minutes: total % 60,
  }
}

/** How long something took, in days, hours and minutes. */
export function formatDuration(milliseconds: number): string {
  const { days = 0, hours = 0, minutes } = distanceOf(milliseconds)
  const part = (count: number, unit: string) => (count ? `${count} ${unit}${count > 1 ? 's' : ''}` : '')
  const parts = [part(days, 'day'), part(hours, 'hour'), part(minutes, 'minute')]
  return parts.filter(Boolean).join(' ') || '0 minutes'
}

export function makeDistance(a: number | Date, b: number | Date, asRecord?: false): string
export function makeDistance(a: number | Date, b: number | Date, asRecord: true): Distance
export function makeDistance(a: number | Date, b: number | Date, asRecord = false): string | Distance {
  const distance = wallTime(a) - wallTime(b)
  return asRecord ? distanceOf(distance) : formatDuration(distance)
}
