export interface PersistOptions {
  /** The storage for calls that choose none; local storage by default. */
  engine?: Storage
  prefix: string
  suffix: string
  /** Joins prefix and suffix to the key. */
  seperator: string
  /** How far the characters of a scrambled entry are shifted. */
  secret: number
  obfuscate(text: string, amount: number): string
  deobfuscate(text: string, amount: number): string
}

/** Options of one call. `localStorage` or `sessionStorage` chooses the storage. */
export interface PersistCall {
  localStorage?: Storage
  sessionStorage?: Storage
  /** Read the text as it is stored, so that "42" stays a text. */
  raw?: boolean
  mode?: typeof PersistTool.OBFUSCATION
}

export interface PersistChange {
  key: string
  fullKey: string
  newValue: string | null
  oldValue: string | null
  storageArea: Storage | null
  url: string
}

export type PersistListener = (change: PersistChange, event: StorageEvent) => void

/**
 * With this amount no character in ordinary use becomes half of a surrogate
 * pair, which not every browser stores.
 */
const scramblingAmount = 0xe800

const shift = (text: string, amount: number): string => {
  let shifted = ''
  for (let i = 0; i < text.length; i++) shifted += String.fromCharCode((text.charCodeAt(i) + amount) & 0xffff)
  return shifted
}

/** Listeners by full key, for all stores of the page. */
const listeners = new Map<string, Map<PersistListener, (event: StorageEvent) => void>>()
let isListening = false

const listen = () => {
  if (isListening) return
  isListening = true
  window.addEventListener('storage', (event) => {
    // An event without a key means that the storage was cleared.
    const concerned = event.key === null ? [...listeners.values()] : [listeners.get(event.key)]
    for (const notify of concerned.flatMap((known) => [...(known?.values() ?? [])])) notify(event)
  })
}

const names = (keys: string) =>
  keys
    .split(',')
    .map((key) => key.trim())
    .filter(Boolean)

/** Browser storage with composed keys and JSON values. Reads and writes never throw. */
export class PersistTool {
  /** Passed instead of options, makes a store that keeps nothing. */
  static readonly AS_NOOP = 'noop'
  static readonly OBFUSCATION = 'obfuscation'

  readonly isNoop: boolean
  readonly options: PersistOptions

  constructor(options: Partial<PersistOptions> | typeof PersistTool.AS_NOOP = {}) {
    this.isNoop = options === PersistTool.AS_NOOP
    this.options = {
      prefix: '',
      suffix: '',
      seperator: '',
      secret: scramblingAmount,
      obfuscate: shift,
      deobfuscate: (text, amount) => shift(text, -amount),
      ...(options === PersistTool.AS_NOOP ? {} : options),
    }
    const { engine, prefix, suffix, seperator } = this.options
    if (prefix) this.options.prefix = prefix + seperator
    if (suffix) this.options.suffix = seperator + suffix
    if (engine && engine !== window.localStorage && engine !== window.sessionStorage)
      console.warn('PersistTool only supports synchronous apis like localStorage and sessionStorage')
  }

  /** Read at each use, because access throws if the browser forbids storage. */
  get engine(): Storage {
    return this.options.engine ?? window.localStorage
  }

  getEngine(opts: PersistCall = {}): Storage {
    return opts.sessionStorage ?? opts.localStorage ?? this.engine
  }

  fullKey(key: string): string | undefined {
    return this.isNoop ? undefined : this.options.prefix + key + this.options.suffix
  }

  unFullKey(fullKey: string): string | undefined {
    const { prefix, suffix } = this.options
    return this.isNoop ? undefined : fullKey.slice(prefix.length, fullKey.length - suffix.length)
  }

  /** Gives the full key if the value was stored. Null or undefined removes the entry. */
  setItem(key: string, value: unknown, opts: PersistCall = {}): string | undefined {
    if (value === null || value === undefined) return this.removeItem(key, opts)
    const fullKey = this.fullKey(key)
    if (fullKey === undefined) return
    const { obfuscate, secret } = this.options
    try {
      const text = typeof value === 'string' ? value : JSON.stringify(value)
      const stored = opts.mode === PersistTool.OBFUSCATION ? obfuscate(text, secret) : text
      this.getEngine(opts).setItem(fullKey, stored)
      return fullKey
    } catch (error) {
      console.error(`"${key}" could not be stored`, error)
    }
  }

  /** A stored text that happens to be JSON gives the parsed value; `raw` gives the text. */
  getItem<T = unknown>(key: string, fallback?: null, opts?: PersistCall): T | null
  getItem<T>(key: string, fallback: T, opts?: PersistCall): T
  getItem(key: string, fallback: unknown = null, opts: PersistCall = {}): unknown {
    return this.decode(this.read(key, opts), opts) ?? fallback
  }

  /** Gives the value of a stored text, such as those that a listener gets. */
  decode(stored: string | null, { mode, raw }: PersistCall = {}): unknown {
    if (stored === null) return null
    const { deobfuscate, secret } = this.options
    const text = mode === PersistTool.OBFUSCATION ? deobfuscate(stored, secret) : stored
    if (raw) return text
    try {
      return JSON.parse(text)
    } catch {
      return text
    }
  }

  private read(key: string, opts: PersistCall): string | null {
    const fullKey = this.fullKey(key)
    if (fullKey === undefined) return null
    try {
      return this.getEngine(opts).getItem(fullKey)
    } catch {
      return null
    }
  }

  removeItem(key: string, opts: PersistCall = {}): undefined {
    const fullKey = this.fullKey(key)
    if (fullKey === undefined) return
    try {
      this.getEngine(opts).removeItem(fullKey)
    } catch (error) {
      console.error(`"${key}" could not be removed`, error)
    }
  }

  /** The same store with scrambled entries, not readable at a glance. This is not encryption. */
  get obfuscation(): Pick<PersistTool, 'setItem' | 'getItem' | 'removeItem'> {
    const mode = PersistTool.OBFUSCATION
    return {
      setItem: (key, value, opts) => this.setItem(key, value, { ...opts, mode }),
      getItem: <T>(key: string, fallback?: T, opts?: PersistCall) =>
        this.getItem(key, fallback as T, { ...opts, mode }),
      removeItem: (key, opts) => this.removeItem(key, opts),
    }
  }

  /** Calls back when another page of this origin writes one of the comma-separated keys. */
  on(keys: string, callback: PersistListener): void {
    if (this.isNoop) return
    listen()
    for (const key of names(keys)) {
      const fullKey = this.fullKey(key)!
      const known = listeners.get(fullKey) ?? new Map()
      listeners.set(fullKey, known)
      known.set(callback, (event: StorageEvent) => {
        const { newValue, oldValue, storageArea, url } = event
        callback({ key, fullKey, newValue, oldValue, storageArea, url }, event)
      })
    }
  }

  /** Without a callback, removes all listeners of the keys; without keys, those of every stored key. */
  off(keys?: string, callback?: PersistListener): void {
    if (this.isNoop) return
    const fullKeys = keys === undefined ? this.getKeys() : names(keys).map((key) => this.fullKey(key)!)
    for (const fullKey of fullKeys) {
      if (callback) listeners.get(fullKey)?.delete(callback)
      else listeners.delete(fullKey)
    }
  }

  getKeys(opts: PersistCall = {}): string[] {
    const { prefix, suffix } = this.options
    if (this.isNoop || !(prefix || suffix)) return []
    return Object.keys(this.getEngine(opts)).filter((key) => key.startsWith(prefix) && key.endsWith(suffix))
  }

  clearItems(opts: PersistCall = {}): void {
    if (this.isNoop) return
    if (!this.options.prefix && !this.options.suffix)
      throw new Error("clearItems can't be safely run without a prefix and or suffix")
    const engine = this.getEngine(opts)
    for (const fullKey of this.getKeys(opts)) engine.removeItem(fullKey)
  }

  clear(): never {
    throw new Error('Use clearItems')
  }

  key(): never {
    throw new Error('Use getKeys() to find key by index')
  }

  get length(): never {
    throw new Error('Use getKeys().length')
  }
}

class GlobalPersist extends PersistTool {
  private bound = new PersistTool(PersistTool.AS_NOOP)

  /** The store of the signed-in user; without one it keeps nothing. */
  get user(): PersistTool {
    return this.bound
  }

  /** Binds the store to a user's uid; null or undefined unbinds it. */
  set user(uid: string | null | undefined) {
    this.bound = new PersistTool(uid ? { prefix: '👤 ', suffix: `:${uid}` } : PersistTool.AS_NOOP)
  }
}

export const persist = new GlobalPersist({ prefix: '🧭 ' })
