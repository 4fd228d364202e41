import { isPlainObj } from './list'
import type { Envelope } from './protocol/envelope'

/** What the list that asked for a page gets. */
export interface Page<Cursor extends object, Key = string> {
  /** The keys of the page's records, in the server's order. */
  keys: Key[]
  hasMore: boolean
  /** Where the next page begins (`filters.olderThan`); empty after an empty page. */
  lastLoaded: Partial<Cursor>
  /** Why the page could not be loaded. Such a page is not kept: asking again sends again. */
  error?: string
}

/** The loaded pages of one kind of list, by their query. Sign-out replaces the map by an empty one. */
export type LoadStates<Cursor extends object, Key = string> = Record<
  string,
  Page<Cursor, Key> & { params: object }
>

/** The same text for the same query, whatever the order of its fields. */
const queryId = (query: object) =>
  JSON.stringify(query, (_key, value: unknown) =>
    isPlainObj(value)
      ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
      : value,
  )

const running = new WeakMap<object, Map<string, Promise<unknown>>>()

const loadsInto = (states: object) => {
  const loads = running.get(states) ?? new Map<string, Promise<unknown>>()
  running.set(states, loads)
  return loads
}

/**
 * One page of a list, for the query that was asked: from `states` when it was
 * loaded before, together with others that wait for the same query, else by `load`,
 * which asks the server and stores the records. `forceFetch` always asks anew;
 * an older answer that comes later then leaves the page alone.
 */
export async function loadPage<Cursor extends object, Key>(
  states: LoadStates<Cursor, Key>,
  query: object,
  load: () => Promise<Page<Cursor, Key>>,
  forceFetch = false,
): Promise<Page<Cursor, Key>> {
  const id = queryId(query)
  const loads = loadsInto(states)
  if (!forceFetch) {
    const known = states[id] ?? (loads.get(id) as Promise<Page<Cursor, Key>> | undefined)
    if (known) return known
  }
  const loading = load()
  loads.set(id, loading)
  try {
    const page = await loading
    if (loads.get(id) === loading && !page.error) states[id] = { ...page, params: query }
    return page
  } finally {
    if (loads.get(id) === loading) loads.delete(id)
  }
}

/** The page that an answer of the server holds. */
export function pageOf<T, Cursor extends object, Key>(
  reply: Envelope<T[]>,
  keyOf: (item: T) => Key,
  cursorOf: (last: T) => Cursor,
): Page<Cursor, Key> {
  const items = reply.data ?? []
  const last = items.at(-1)
  return {
    keys: items.map(keyOf),
    hasMore: !!reply.hasMore,
    lastLoaded: last ? cursorOf(last) : {},
    ...(reply.error && { error: reply.error }),
  }
}
