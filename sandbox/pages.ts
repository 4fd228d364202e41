import { randomUUID } from 'node:crypto'
import type { WebSocket } from 'ws'
import type { PushName, Pushes } from '../src/core/protocol'
import type { Awkwardness } from './awkward'
import type { Asker } from './world'

/** An open socket. All tabs of a browser may share it. */
export interface Page {
  socket: WebSocket
  /** The user, once the session is accepted. */
  me?: Asker
  /** Whether the client has answered the last ping. */
  alive: boolean
  /** Whether traffic is stopped although the socket is open. */
  silent?: boolean
}

const pingEvery = 25_000

/** The open sockets, with what is sent to many of them. */
export class Pages {
  private readonly pages = new Set<Page>()
  /** Delayed pushes, oldest first. */
  private readonly waiting: (() => void)[] = []
  private later?: ReturnType<typeof setTimeout>
  private readonly pinging = setInterval(() => this.ping(), pingEvery)

  constructor(private readonly awkwardness?: Awkwardness) {}

  get size(): number {
    return this.pages.size
  }

  add(socket: WebSocket): Page {
    const page: Page = { socket, alive: true }
    this.pages.add(page)
    socket.on('close', () => this.pages.delete(page))
    return page
  }

  accept(page: Page, me: Asker): void {
    page.me = me
    this.send(page, '_acceptAuth', randomUUID())
  }

  send(page: Page, ...frame: unknown[]): void {
    this.write(page, JSON.stringify(frame))
  }

  /** Sends text that is already serialised, so that later changes of the data do not affect it. */
  write({ socket, silent }: Page, frame: string): void {
    if (!silent && socket.readyState === socket.OPEN) socket.send(frame)
  }

  /** Stops all traffic on the open sockets without closing them. */
  silence(): void {
    for (const page of this.pages) page.silent = true
  }

  /** Sends a push once, unchanged and without delay. */
  pushExactly<E extends PushName>(to: Iterable<string>, event: E, data: Pushes[E]): void {
    this.pushFrame(to, JSON.stringify([event, data]))
  }

  private pushFrame(to: Iterable<string>, frame: string): void {
    const people = new Set(to)
    for (const page of this.pages) if (page.me && people.has(page.me.uid)) this.write(page, frame)
  }

  push<E extends PushName>(to: Iterable<string>, event: E, data: Pushes[E]): void {
    const shaped = (this.awkwardness?.reshape(data) ?? data) as Pushes[E]
    const people = [...to]
    // "new-file" is never repeated: it does not name the file, so the client would count a second upload.
    const isCounted = event === 'new-file'
    const times = this.awkwardness?.isRepeated() && !isCounted ? 2 : 1
    const frame = JSON.stringify([event, shaped])
    const send = () => {
      for (let time = 0; time < times; time++) this.pushFrame(people, frame)
    }
    const wait = this.awkwardness?.pushDelay() ?? 0
    if (!wait && !this.waiting.length) return send()
    this.waiting.push(send)
    if (this.waiting.length === 1) this.sendLater(wait)
  }

  /**
   * Sends all waiting pushes together, in their order, because a later one may hold a newer state of the same
   * record.
   */
  private sendLater(wait: number): void {
    this.later = setTimeout(() => {
      for (const send of this.waiting.splice(0)) send()
    }, wait)
  }

  endSessions(tokens: string[]): void {
    for (const page of this.pages) {
      if (!page.me || !tokens.includes(page.me.token)) continue
      this.send(page, 'sessions-expired', tokens)
      page.socket.close(1000, 'LOGOUT')
    }
  }

  /** Closes every socket with this code. 1006 cuts the connection. */
  closeAll(code?: number, reason?: string): void {
    for (const { socket } of this.pages) {
      if (code === 1006) socket.terminate()
      else socket.close(code, reason)
    }
  }

  /** Drops the delayed pushes, because the data they came from was reset. */
  forgetPushes(): void {
    clearTimeout(this.later)
    this.waiting.length = 0
  }

  stop(): void {
    clearInterval(this.pinging)
    this.forgetPushes()
    this.closeAll(1006)
  }

  private ping() {
    for (const page of this.pages) {
      if (page.silent) continue
      if (page.alive) this.send(page, '_ping')
      else page.socket.close(1000, 'IDLE_TIMEOUT')
      page.alive = false
    }
  }
}
