import type { PickLists } from '@/core/protocol/lookups'
import { useRoot } from '@/core/root'
import type { Find } from './suggestions'

/** "Northside, 2065": the parts that are there. */
export const joined = (...parts: (string | null | undefined)[]): string => parts.filter(Boolean).join(', ')

/** Searches one of the server's lists of places. */
export function usePlaces<L extends 'find-suburb-postcode' | 'find-medical-location'>(
  list: L,
): Find<PickLists[L]> {
  const root = useRoot()
  // With a comma it is the chosen place that somebody edits.
  return async (searchText) => (searchText.includes(',') ? {} : root.wsFetchList(list, { searchText }))
}
