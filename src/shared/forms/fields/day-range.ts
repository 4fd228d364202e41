import { addDays, parseISO } from 'date-fns'

/** Two days as "yyyy-MM-dd"; an open end is empty. */
export interface Days {
  from: string
  to: string
}

/** The start of the first day and the end of the last one, in epoch milliseconds; an open end is null. */
export interface DayRange {
  startDate: number | null
  endDate: number | null
}

/** Converts two days in the user's time zone. */
export const dayRangeOf = ({ from, to }: Days): DayRange => ({
  startDate: from ? parseISO(from).getTime() : null,
  endDate: to ? addDays(parseISO(to), 1).getTime() - 1 : null,
})
