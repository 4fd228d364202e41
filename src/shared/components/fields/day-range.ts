/** From the first moment of a day to the last one of another, in epoch milliseconds; an open end is null. */
export interface DayRange {
  startDate: number | null
  endDate: number | null
}
