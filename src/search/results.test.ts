/*
 * Tests `useSearchResults` against a simulated server whose answers stay open until the test
 * releases them. That lets a test fail a request, reverse the order of two answers or abandon a
 * search halfway. `waiting` lists the requests in the order in which they were sent, so its
 * indexes follow the calls made in the test.
 */
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import type { SearchQuery, SearchResult } from '@/core/protocol/lookups'
import type { Criteria } from './results'
import { useSearchResults } from './results'

const criteria = (searchText: string): Criteria => ({
  searchText,
  prefixes: [''],
  order: 'DATE',
  exclude: [],
  filterDates: { start: null, end: null },
})

/** Simulates a server with 45 results for every text, whose answers the test releases. */
function startSearch() {
  const waiting: { query: SearchQuery; answer(error?: string): Promise<void> }[] = []
  const search = vi.fn(
    (query: SearchQuery) =>
      new Promise<{ data?: SearchResult[]; error?: string }>((resolve) => {
        // Pages count from 1 here: page 3 starts at result 40 and holds the last 5.
        const from = (query.page! - 1) * 20
        const data = Array.from({ length: Math.min(20, 45 - from) }, (_, index) => ({
          sid: `${query.searchText} ${from + index}`,
          result: { type: 'user' as const, user_uid: 'anna' },
        }))
        const answer = async (error?: string) => {
          resolve(error ? { error } : { data })
          // Lets the promise callbacks of the search finish before the test looks at the rows.
          await new Promise((later) => setTimeout(later))
        }
        waiting.push({ query, answer })
      }),
  )
  const root = { search, succeeded: (reply: { error?: string } | void) => !reply?.error }
  const found = effectScope().run(() => useSearchResults(root as never))!
  return { found, search, waiting, sids: () => found.rows.value.map(({ sid }) => sid) }
}

it('keeps the order of the results while the user turns pages, also after a failed request', async () => {
  const { found, waiting, sids } = startSearch()
  void found.search(criteria('bed'))
  await waiting[0]!.answer()
  expect(found.turnTo(1)).toBe(true)
  // Page 2 would start at result 20, but just 0 to 19 have arrived.
  expect(found.turnTo(2)).toBe(false)
  await waiting[1]!.answer('Busy')
  expect([found.hasFailed.value, found.results.value.length]).toEqual([true, 20])
  void found.loadMore()
  await waiting[2]!.answer()
  // Results 20 to 39 are already loaded, so the page turns at once, and the turn itself requests
  // the third answer.
  found.turnTo(2)
  await waiting[3]!.answer()
  found.turnTo(3)
  found.turnTo(4)
  expect(sids()).toEqual([40, 41, 42, 43, 44].map((index) => `bed ${index}`))
})

it('shows only the answer to the latest search, and sends the same search once', async () => {
  const { found, search, waiting, sids } = startSearch()
  void found.search(criteria('pot'))
  void found.search(criteria('potassium'))
  void found.search(criteria('potassium'))
  expect(search).toHaveBeenCalledTimes(2)
  await waiting[1]!.answer()
  // The answer to the older search comes last and must not replace the rows of the newer one.
  await waiting[0]!.answer()
  expect(sids()[0]).toBe('potassium 0')

  // A dropped search leaves the earlier rows in place, whereas `clear` removes them; in both cases
  // the late answer changes nothing.
  void found.search(criteria('sodium'))
  found.dropSearch()
  await waiting[2]!.answer()
  expect(sids()[0]).toBe('potassium 0')
  void found.search(criteria('sodium'))
  found.clear()
  await waiting[3]!.answer()
  expect(found.answers.value).toBeUndefined()
})
