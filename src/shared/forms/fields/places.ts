import type { PickLists } from '@/core/protocol/lookups'
import { useRoot } from '@/core/root'
import type { Find } from './suggestions'

/** Joins the parts that are not empty: "Northside, 2065". */
export const joined = (...parts: (string | null | undefined)[]): string => parts.filter(Boolean).join(', ')

/** Gives a search in one of the server's lists of places. */
export function usePlaces<L extends 'find-suburb-postcode' | 'find-medical-location'>(
  list: L,
): Find<PickLists[L]> {
  const root = useRoot()
  // Does not search for texts with a comma, because they are the selected place that the user has begun to
  // edit.
  return async (searchText) => (searchText.includes(',') ? {} : root.wsFetchList(list, { searchText }))
}
