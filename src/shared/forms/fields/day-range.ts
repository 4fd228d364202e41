import { addDays, parseISO } from 'date-fns'

/** Two days as "yyyy-MM-dd"; an open end is empty. */
export interface Days {
  from: string
  to: string
}

/** From the first moment of a day to the last one of another, in epoch milliseconds; an open end is null. */
export interface DayRange {
  startDate: number | null
  endDate: number | null
}

/** By the clock on the user's wall. */
export const dayRangeOf = ({ from, to }: Days): DayRange => ({
  startDate: from ? parseISO(from).getTime() : null,
  endDate: to ? addDays(parseISO(to), 1).getTime() - 1 : null,
})
