import { isReactive, reactive, shallowReactive, toRaw } from 'vue'
import { isSame } from '../plain'

/** How an incoming record is combined with a stored one. */
export type UpsertMode =
  /** Merge: every incoming field is assigned. */
  | 'UPSERT'
  /** Keep the stored record as it is. */
  | 'INSERT'
  /** Assign only the fields whose content differs, so that nothing else redraws. */
  | 'COMPARE'

/** The operations of a record type over one list. */
export interface RecordStore<T extends object, K extends keyof T> {
  /** The stored record; with `create`, a placeholder is made for an unknown key. */
  get(key: T[K], create: true): T
  get(key: T[K] | null | undefined, create?: boolean): T | undefined
  bulkInit(keys: T[K][]): void
  getClone(key: T[K]): T | undefined
  getByPropValue<P extends keyof T>(prop: P, value: T[P]): T | undefined
  reset(key: T[K]): T
  has(key: T[K]): boolean
  keys(): T[K][]
  upsert(items: Partial<T>[], mode?: UpsertMode): T[]
  upsert(item: Partial<T>, mode?: UpsertMode): T
  remove(key: T[K]): T | undefined
}

/**
 * The indexes of one list. Both are reactive by key: a view that looked up a record is redrawn when this
 * record is added or removed, but not when others are.
 */
interface Indexes<T> {
  mapObj: Map<string, T>
  byPropCache: Map<keyof T, Map<unknown, T>>
}

/** Keyed by list, so that a new list (after sign-out) starts with empty indexes. */
const indexesOfList = new WeakMap<object, Indexes<never>>()

const clone = <V>(value: V): V => JSON.parse(JSON.stringify(value)) as V

/**
 * Makes a record type: keyed records that are created once and then changed in place, so that every view of a
 * record stays current.
 */
export function Upsertable<T extends object, K extends keyof T>(
  keyField: K,
  defaults: Omit<T, K> & Partial<Pick<T, K>>,
  normalise: (item: Partial<T>, stored?: T) => Partial<T> = (item) => item,
) {
  const nested = (Object.entries(defaults) as [keyof T, unknown][]).flatMap(([field, value]) =>
    value && typeof value === 'object' ? field : [],
  )

  return (list: T[]): RecordStore<T, K> => {
    if (!Array.isArray(list)) throw new Error('Upsertable requires and array to be passed')

    const raw = toRaw(list)
    const live = (record: T): T => (isReactive(list) ? (reactive(record) as T) : record)
    let indexes = indexesOfList.get(raw) as unknown as Indexes<T> | undefined
    if (!indexes) {
      indexes = { mapObj: shallowReactive(new Map<string, T>()), byPropCache: new Map() }
      indexesOfList.set(raw, indexes as unknown as Indexes<never>)
    }
    const { mapObj, byPropCache } = indexes

    const find = (key: unknown): T | undefined => {
      const known = mapObj.get(String(key))
      if (known) return known
      // Only records that other code put into the list are missing from the index.
      return toRaw(mapObj).size < raw.length ? raw.find((record) => record[keyField] === key) : undefined
    }

    const indexProps = (record: T) => {
      for (const [prop, byValue] of byPropCache) {
        const value = record[prop]
        if (value != null && !byValue.has(value)) byValue.set(value, record)
      }
    }

    const assign = (stored: T, changes: Partial<T>) => {
      Object.assign(live(stored), changes)
      indexProps(stored)
    }

    const create = (item: Partial<T>): T => {
      const record = { ...defaults, ...item } as T
      // Clones only the missing defaults, because the server may send thousands of records.
      for (const field of nested) if (!(field in item)) record[field] = clone(record[field])
      mapObj.set(String(record[keyField]), record)
      indexProps(record)
      return record
    }

    const merge = (item: Partial<T>, stored: T, mode: UpsertMode) => {
      if (mode === 'INSERT') return
      const incoming = normalise(item, stored)
      if (mode === 'UPSERT') return assign(stored, incoming)
      const changes: Partial<T> = {}
      for (const field of Object.keys(incoming) as (keyof T)[]) {
        if (field !== keyField && !isSame(incoming[field], stored[field])) changes[field] = incoming[field]
      }
      if (Object.keys(changes).length) assign(stored, changes)
    }

    /** Replaces null by the default in fields for lists and objects, because the server may send null. */
    const withLists = (item: Partial<T>): Partial<T> => {
      const empty = nested.filter((field) => item[field] === null)
      return empty.length
        ? { ...item, ...Object.fromEntries(empty.map((field) => [field, clone(defaults[field as never])])) }
        : item
    }

    function upsert(items: Partial<T>[], mode?: UpsertMode): T[]
    function upsert(item: Partial<T>, mode?: UpsertMode): T
    function upsert(input: Partial<T> | Partial<T>[], mode: UpsertMode = 'UPSERT'): T | T[] {
      const fresh: T[] = []
      const taken = [input].flat().map((given) => {
        const item = withLists(given as Partial<T>)
        const stored = find(item[keyField])
        if (stored) {
          merge(item, stored, mode)
          return stored
        }
        const record = create(normalise(item))
        fresh.push(record)
        return record
      })
      if (fresh.length) list.push(...fresh)
      const records = taken.map(live)
      return Array.isArray(input) ? records : records[0]!
    }

    const placeholder = (key: T[K]) => ({ [keyField]: key }) as unknown as Partial<T>

    return {
      get: ((key: T[K], createMissing?: boolean) => {
        const record = find(key)
        if (record) return live(record)
        return createMissing ? upsert(placeholder(key)) : undefined
      }) as RecordStore<T, K>['get'],
      bulkInit(keys) {
        upsert(keys.map(placeholder), 'INSERT')
      },
      getClone(key) {
        const record = find(key)
        return record && clone(record)
      },
      getByPropValue(prop, value) {
        let byValue = byPropCache.get(prop)
        if (!byValue) {
          byValue = shallowReactive(new Map<unknown, T>())
          byPropCache.set(prop, byValue)
          raw.forEach(indexProps)
        }
        const hit = byValue.get(value)
        if (!hit) return undefined
        if (find(hit[keyField]) === hit && live(hit)[prop] === value) return live(hit)
        // The record was removed or changed, so the next one with the value replaces it in the index.
        byValue.delete(value)
        const next = raw.find((record) => record[prop] === value)
        if (next) byValue.set(value, next)
        return next && live(next)
      },
      reset(key) {
        return upsert({ ...clone(defaults), ...placeholder(key) } as Partial<T>)
      },
      has: (key) => find(key) !== undefined,
      keys: () => list.map((record) => record[keyField]),
      upsert,
      remove(key) {
        const record = find(key)
        if (!record) return undefined
        mapObj.delete(String(key))
        list.splice(raw.indexOf(record), 1)
        return live(record)
      },
    }
  }
}
