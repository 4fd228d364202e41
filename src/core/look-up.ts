import { shallowRef } from 'vue'
import { stayAt } from './per-root'
import { askAgain, furtherTimes } from './persevere'
import type { Root } from './root'
import { wait } from './wait'

interface Batch {
  keys: Set<string>
  send(): void
  /** Resolves when the answer is stored, with whether every key was answered. */
  done: Promise<boolean>
}

/** How long `want` skips a refused key, after few and after many refusals (ms). */
const [shortRest, longRest] = [1000, 60_000]

/** The longest pause before each batch of a refresh (ms), and the number of records in a batch. */
const [refreshPause, refreshSize] = [60_000, 250]

/**
 * Looks records up in batches: all keys that are requested within 50 ms of the first one share one request.
 */
export class LookUp {
  private next?: Batch
  private readonly onTheirWay = new Set<string>()
  /** Keys that the server has answered on this connection. */
  private readonly answered = new Set<string>()
  /** Keys that were refused on this connection: how often, and when last. */
  private readonly refused = new Map<string, { times: number; at: number }>()
  /** The number of connections. Views that call `want` follow it and look records up again. */
  private readonly connections = shallowRef(0)

  /** `fetch` gives the keys that were refused or never answered. */
  constructor(
    private readonly root: Root,
    private readonly fetch: (keys: string[]) => Promise<string[]>,
  ) {}

  /**
   * Looks a key up unless it was already requested on this connection; for views, which call this on every
   * render. A known record is requested only after a reconnection, because it may have changed meanwhile.
   */
  want(key: string, isKnown = false): void {
    const isFresh = this.connections.value < 2
    if (isKnown && isFresh) return
    if (!this.onTheirWay.has(key) && !this.answered.has(key) && !this.isResting(key)) void this.load([key])
  }

  /**
   * Requests these keys in any case. Resolves when the answer is stored, with whether every key was answered.
   * After a first refusal it waits for a second attempt, so that the user does not have to press again.
   */
  load(keys: string[], now = false): Promise<boolean> {
    if (!keys.length) return Promise.resolve(true)
    const batch = (this.next ??= this.open())
    for (const key of keys) {
      batch.keys.add(key)
      this.onTheirWay.add(key)
    }
    if (now) batch.send()
    return batch.done
  }

  /** Requests keys again that were refused or whose records are missing; called on each new connection. */
  retry(isMissing: (key: string) => boolean): void {
    const missing = [...this.refused.keys(), ...[...this.answered].filter(isMissing)]
    this.refused.clear()
    this.answered.clear()
    void this.load(missing)
    this.connections.value++
  }

  /**
   * Requests records again that may have changed while the connection was lost. It works in batches with
   * random pauses, because all pages of a hospital reconnect at the same moment.
   */
  async refresh(keys: string[]): Promise<void> {
    const isWanted = this.whileConnected()
    const isOutdated = (key: string) =>
      !this.answered.has(key) && !this.refused.has(key) && !this.onTheirWay.has(key)
    for (let left = keys.filter(isOutdated); left.length; left = left.filter(isOutdated)) {
      await wait(Math.random() * refreshPause)
      if (!isWanted() || !this.root.wsConnected) return
      await this.load(left.filter(isOutdated).slice(0, refreshSize))
    }
  }

  /** Gives a function that tells whether the user and the connection are still the same. */
  private whileConnected(): () => boolean {
    const isHere = stayAt(this.root)
    const connection = this.connections.value
    return () => isHere() && connection === this.connections.value
  }

  private isResting(key: string): boolean {
    const { times = 0, at = 0 } = this.refused.get(key) ?? {}
    return !!times && Date.now() - at < (times > furtherTimes ? longRest : shortRest)
  }

  private open(): Batch {
    const isHere = stayAt(this.root)
    const keys = new Set<string>()
    let send = () => {}
    const done = new Promise<void>((resolve) => (send = resolve)).then(async () => {
      clearTimeout(timer)
      this.next = undefined
      if (!isHere()) return false
      const refused = await this.ask([...keys])
      return !refused.length || this.keepAsking(refused)
    })
    const timer = setTimeout(send, 50)
    return { keys, send, done }
  }

  /** Gives the keys that were refused. */
  private async ask(keys: string[]): Promise<string[]> {
    const refused = await this.fetch(keys).catch((failure: unknown) => {
      console.error('An answer could not be stored:', failure)
      return keys
    })
    for (const key of keys) {
      this.onTheirWay.delete(key)
      this.answered.add(key)
    }
    for (const key of refused) this.answered.delete(key)
    for (const key of keys) {
      if (this.answered.has(key)) this.refused.delete(key)
      else this.refused.set(key, { times: (this.refused.get(key)?.times ?? 0) + 1, at: Date.now() })
    }
    return refused
  }

  /** Repeats refused requests. Resolves with whether the next attempt succeeds. */
  private keepAsking(keys: string[]): Promise<boolean> {
    // Keys that were refused before are already being requested again.
    let left = keys.filter((key) => this.refused.get(key)?.times === 1)
    if (!left.length) return Promise.resolve(false)
    return new Promise((settle) => {
      const ask = async () => {
        left = left.filter((key) => this.refused.has(key))
        if (left.length) left = await this.ask(left)
        settle(!keys.some((key) => this.refused.has(key)))
        return !left.length
      }
      void askAgain(ask, this.whileConnected(), furtherTimes).then(() => settle(false))
    })
  }
}

/** Requests records one by one and gives the keys of those that were refused. */
export async function refusedAmong(
  keys: string[],
  ask: (key: string) => Promise<boolean>,
): Promise<string[]> {
  const answers = await Promise.all(keys.map(ask))
  return keys.filter((_, at) => !answers[at])
}
