import { isValid, parseISO } from 'date-fns'
import { months } from './dates'
import { useI18n } from './region'

const monthOf = (word: string) =>
  1 + months.findIndex((name) => word.toLowerCase().startsWith(name.toLowerCase()))

/** Reads a date of birth in the formats of other systems. Gives null if the text is not a date. */
export function birthDate(text: string): string | null {
  const [first = '', second = '', third = ''] = text
    .replace(/^(\d{4})(\d\d)(\d\d)(?!\d)/, '$1-$2-$3')
    .split(/[\s,/.-]+|(?<=\d)T/)
  const isMonthFirst = monthOf(first) || (useI18n().appRegion.value === 'US' && !monthOf(second))
  const [year, month, day] = /^\d{4}$/.test(first)
    ? [first, second, third]
    : isMonthFirst
      ? [third, first, second]
      : [third, second, first]
  const date = [year, String(monthOf(month) || month).padStart(2, '0'), day.padStart(2, '0')].join('-')
  return isValid(parseISO(date)) ? date : null
}
