import { shallowRef } from 'vue'

interface Batch {
  keys: Set<string>
  send(): void
  /** Settles when the answer is stored, with whether one came. */
  done: Promise<boolean>
}

/**
 * Gathers the keys that are looked up while a page renders: whatever is asked for
 * within 50 ms of the first key costs one request.
 */
export class LookUp {
  private next?: Batch
  private readonly onTheirWay = new Set<string>()
  /** The keys that were asked for, and whether the server has said something about them. */
  private readonly asked = new Map<string, boolean>()
  /** Whoever shows a record follows it, and looks it up again after a reconnection. */
  private readonly connections = shallowRef(0)

  /** `fetch` gives false when no answer came. */
  constructor(private readonly fetch: (keys: string[]) => Promise<unknown>) {}

  /**
   * For look-ups that a view repeats: on each connection a key is asked for once. What is known already
   * is left alone on the first one; later it may have changed while the connection was away.
   */
  want(key: string, isKnown = false): void {
    const isFresh = this.connections.value < 2
    if (isKnown && isFresh) return
    if (!this.onTheirWay.has(key) && !this.asked.has(key)) void this.load([key])
  }

  /** Asks for these keys in any case and settles when the answer is stored, with whether one came. */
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
    const missing = [...this.asked].flatMap(([key, isAnswered]) => (!isAnswered || isMissing(key) ? key : []))
    this.asked.clear()
    void this.load(missing)
    this.connections.value++
  }

  private open(): Batch {
    const keys = new Set<string>()
    let send = () => {}
    const done = new Promise<void>((resolve) => (send = resolve)).then(async () => {
      clearTimeout(timer)
      this.next = undefined
      let isAnswered = false
      try {
        isAnswered = (await this.fetch([...keys])) !== false
      } finally {
        for (const key of keys) {
          this.onTheirWay.delete(key)
          this.asked.set(key, isAnswered)
        }
      }
      return isAnswered
    })
    const timer = setTimeout(send, 50)
    return { keys, send, done }
  }
}
