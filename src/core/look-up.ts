import { shallowRef } from 'vue'
import { stayAt } from './per-root'
import { askAgain, furtherTimes } from './persevere'
import type { Root } from './root'
import { wait } from './wait'

interface Batch {
  keys: Set<string>
  send(): void
  /** Settles when the answer is stored, with whether one came. */
  done: Promise<boolean>
}

/** A view that draws all the time must not ask all the time (ms). */
const [shortRest, longRest] = [1000, 60_000]

/** The longest pause before each piece of a refresh (ms), and how many records are in it. */
const [refreshPause, refreshSize] = [60_000, 250]

/**
 * Gathers the keys that are looked up while a page renders: whatever is asked for
 * within 50 ms of the first key costs one request.
 */
export class LookUp {
  private next?: Batch
  private readonly onTheirWay = new Set<string>()
  /** The keys of which the server has said something on this connection. */
  private readonly answered = new Set<string>()
  /** The others that were asked for on it: how often in vain, and when last. */
  private readonly refused = new Map<string, { times: number; at: number }>()
  /** Whoever shows a record follows it, and looks it up again after a reconnection. */
  private readonly connections = shallowRef(0)

  /** `fetch` gives the keys that were refused or never answered. */
  constructor(
    private readonly root: Root,
    private readonly fetch: (keys: string[]) => Promise<string[]>,
  ) {}

  /**
   * For look-ups that a view repeats: on each connection a key is asked for once, or until it is answered.
   * What is known already is left alone on the first one; later it may have changed while the connection was away.
   */
  want(key: string, isKnown = false): void {
    const isFresh = this.connections.value < 2
    if (isKnown && isFresh) return
    if (!this.onTheirWay.has(key) && !this.answered.has(key) && !this.isResting(key)) void this.load([key])
  }

  /**
   * Asks for these keys in any case and settles when the answer is stored, with whether one came. One refusal is
   * no answer yet: whoever saves something does not have to press twice for it.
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

  /** Asks again for what was refused or never answered; called on each new connection. */
  retry(isMissing: (key: string) => boolean): void {
    const missing = [...this.refused.keys(), ...[...this.answered].filter(isMissing)]
    this.refused.clear()
    this.answered.clear()
    void this.load(missing)
    this.connections.value++
  }

  /**
   * Brings up to date what may have changed while the connection was away, piece by piece, without
   * what is asked for meanwhile. It takes its time: all pages of a hospital come back at the same moment.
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

  /** Tells later whether the user and the connection are still the same. */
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

  /** The page may show something refused without ever looking it up again. Settles with what the next try brings. */
  private keepAsking(keys: string[]): Promise<boolean> {
    // What was refused before is being asked for again already.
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

/** For records that are asked for one by one: gives the keys of those that were refused. */
export async function refusedAmong(
  keys: string[],
  ask: (key: string) => Promise<boolean>,
): Promise<string[]> {
  const answers = await Promise.all(keys.map(ask))
  return keys.filter((_, at) => !answers[at])
}
