/*
 * Runs the search directly on one world, without a server. All cases share that world, which works
 * because they only read from it.
 */
import { expect, it } from 'vitest'
import type { SearchQuery } from '../../src/core/protocol/lookups'
import { createWorld } from '../create-world'
import { personUid } from '../account/people'
import { search } from './search'
import { uidOf } from '../uid'

const world = createWorld({ push: () => {}, endSessions: () => {}, now: () => Date.now(), tell: () => {} })
/**
 * `query` is spread last, so a case overrides just the defaults it names. The prefix '' admits
 * every kind of entry.
 */
const find = (query: Partial<SearchQuery>, person = 'amelia') =>
  search(world, { searchText: '', prefixes: [''], pageSize: 20, ...query }, personUid(person)).data

const ward = uidOf('group:ward-7b')

it.each<[string, Partial<SearchQuery>, (types: string[]) => void]>([
  [
    'everything at once',
    { searchText: 'dialysis' },
    (types) => expect(new Set(types).size).toBeGreaterThan(6),
  ],
  [
    'one conversation',
    { searchText: 'bed', prefixes: [`chat_message::${ward}`] },
    (types) => expect(types).toHaveLength(20),
  ],
  ['the third page', { searchText: 'bed', page: 3 }, (types) => expect(types).toHaveLength(20)],
  ['names without accents', { searchText: 'alvarez' }, (types) => expect(types).toContain('user')],
])('finds %s', (_, query, check) => check(find(query).map(({ result }) => result.type)))

it('finds only messages that the user may read', () => {
  // Shows that the ward has a matching message, so the empty result for hana comes from her access
  // and not from missing data.
  expect(find({ searchText: 'drain', prefixes: [`chat_message::${ward}`] })).not.toEqual([])
  expect(find({ searchText: 'drain', prefixes: [`chat_message::${ward}`] }, 'hana')).toEqual([])
})
