import { isPlainObj } from './list'
import type { Envelope } from './protocol/envelope'

/** One page of a list. */
export interface Page<Cursor extends object, Key = string> {
  /** The keys of the page's records, in the server's order. */
  keys: Key[]
  hasMore: boolean
  /** Where the next page begins (`filters.olderThan`); empty after an empty page. */
  lastLoaded: Partial<Cursor>
  /** Why the page could not be loaded. A failed page is not cached. */
  error?: string
}

/** The loaded pages of one kind of list, by their query. Sign-out replaces the map by an empty one. */
export type LoadStates<Cursor extends object, Key = string> = Record<
  string,
  Page<Cursor, Key> & { params: object }
>

/** Gives the same text for equal queries, whatever the order of their fields. */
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
 * Gives one page of a list: from `states` if it was loaded before, from a running request for the same query,
 * or by `load`, which asks the server and stores the records. `forceFetch` always sends a new request; the
 * result of an older one is then not cached.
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

/** Converts a reply of the server to a page. */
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
