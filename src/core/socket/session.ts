import type { Auth, ClosedSocket, SocketOptions, SocketRequest, SocketState, WorkerMessage } from './messages'
import { isTooLate, lostReply, patience } from './messages'
import { DROPPED, YarvSocket } from './yarv-socket'

type Answer = (reply: unknown) => void

interface Waiting {
  request: SocketRequest
  replyId?: string
  answer: Answer
}

/**
 * In milliseconds: the silence after which the server is probed, a shorter one while a request waits for its
 * reply, the time to answer a probe, and the silence that only a machine that has slept reaches.
 */
const [quiet, quietWhileWaiting, answerTime, asleep] = [60_000, 30_000, 10_000, 90_000]

/** One signed-in session at one server: its socket, and the requests that wait for it. */
export class Session {
  state: SocketState = 'DISCONNECTED'
  private readonly socket: YarvSocket
  /** Whether a page has opened the socket and none has closed it since. */
  private isWanted = false
  /** Whether a page has connected, so that the socket may authenticate. */
  private isAnnounced = false
  private socketId = ''
  private isAccepted = false
  /** When the server last sent a message, and when it was last probed. */
  private heardAt = 0
  private probedAt = 0
  /** Requests that leave when the server accepts the session. */
  private queue: Waiting[] = []
  private readonly pending = new Map<string, { sentAt: number; answer: Answer }>()

  constructor(
    private readonly auth: Auth,
    private readonly options: SocketOptions,
    private readonly tellPages: (message: WorkerMessage) => void,
  ) {
    this.socket = new YarvSocket(options, {
      onopen: () => this.announce(),
      onmessage: (text) => this.receive(text),
      onclose: (closed) => this.closed(closed),
    })
  }

  isFor({ username, token }: Auth, { socketPath }: SocketOptions): boolean {
    return (
      username === this.auth.username && token === this.auth.token && socketPath === this.options.socketPath
    )
  }

  connect(): void {
    this.open()
    if (this.isAnnounced) return
    this.isAnnounced = true
    if (this.readyState === WebSocket.OPEN) this.announce()
  }

  /** Opens the socket unless it is open or opening. */
  open(): void {
    if (this.isGone()) this.lose()
    if (this.state !== 'DISCONNECTED') return
    this.isWanted = true
    this.become('CONNECTING')
    this.socket.open()
  }

  /** Tells a page that has just joined the state of the socket. */
  greet(tell: (message: WorkerMessage) => void): void {
    tell(['_yarv_state', this.state, this.auth.token])
    if (this.state === 'CONNECTED') tell(['_yarv_acceptauth', this.socketId, this.auth.token])
  }

  send(request: SocketRequest, replyId: string | undefined, answer: Answer): void {
    if (this.isGone()) this.revive()
    // A request may be too old although its timer has not run, because the machine has slept.
    if (this.state === 'DISCONNECTED' || isTooLate(request)) return answer(lostReply())
    if (this.state !== 'CONNECTED') return void this.queue.push({ request, replyId, answer })
    const [event, data = null] = request
    if (replyId) this.pending.set(replyId, { sentAt: Date.now(), answer })
    this.socket.send([event, data, replyId ?? null])
  }

  /** Closes for all pages until one of them connects again. */
  close(code?: number, reason = ''): void {
    if (!this.isWanted) return
    if (code === DROPPED) return this.socket.drop()
    this.isWanted = false
    this.socket.close(code, reason)
    for (const { answer } of this.queue.splice(0)) answer(lostReply())
    this.lose()
    // Sent also without a connection, because a user who signs out in one tab is signed out in all.
    this.tellPages(['_yarv_closed', { reason, code: code ?? 1000 }, this.auth.token])
  }

  /** Finds a connection that was lost without a close event, and requests that the server never answered. */
  check(): void {
    if (this.state === 'CONNECTED' && (this.socket.readyState !== WebSocket.OPEN || this.isDead()))
      this.revive()
    for (const waiting of this.queue.splice(0)) {
      if (isTooLate(waiting.request)) waiting.answer(lostReply())
      else this.queue.push(waiting)
    }
    for (const [replyId, { sentAt, answer }] of this.pending) {
      if (Date.now() - sentAt < patience) continue
      this.pending.delete(replyId)
      answer(lostReply())
    }
  }

  reopen(): void {
    this.socket.reconnect()
  }

  get readyState(): number | undefined {
    return this.isWanted ? this.socket.readyState : undefined
  }

  private announce(): void {
    // A socket that was lost before it was authenticated may have reopened itself.
    if (!this.isAnnounced) return this.become('CONNECTING')
    this.become('WAITING_AUTH')
    this.socket.send(['_auth', this.auth])
  }

  private isGone(): boolean {
    return this.state !== 'DISCONNECTED' && (this.readyState ?? WebSocket.CLOSED) >= WebSocket.CLOSING
  }

  /**
   * Whether the connection has failed without a close event. After a silence, it sends the server a request
   * and waits for the reply, because some servers rarely send a ping.
   */
  private isDead(): boolean {
    const silence = Date.now() - this.heardAt
    if (silence < (this.pending.size ? quietWhileWaiting : quiet)) return false
    if (silence > asleep) return true
    if (this.probedAt > this.heardAt) return Date.now() - this.probedAt > answerTime
    this.probedAt = Date.now()
    this.send(['user-settings', null, false, this.probedAt], `probe-${this.probedAt}`, () => {})
    return false
  }

  private revive(): void {
    this.lose()
    this.connect()
  }

  private receive(text: string): void {
    this.heardAt = Date.now()
    const frame = parsed(text)
    if (!Array.isArray(frame) || typeof frame[0] !== 'string')
      return this.tellPages(['_yarv_message', text, this.auth.token])
    const [name, data] = frame
    if (name === '_ping') return this.socket.send(['_pong'])
    if (name === '_pong') return
    if (name === '_acceptAuth') return this.accepted(data)
    const waiting = this.pending.get(name)
    if (!waiting) return this.tellPages(['_yarv_message', [name, data], this.auth.token])
    this.pending.delete(name)
    waiting.answer(data)
  }

  private accepted(socketId: string): void {
    this.socket.hasServed()
    this.socketId = socketId
    this.isAccepted = true
    this.become('CONNECTED')
    this.tellPages(['_yarv_acceptauth', socketId, this.auth.token])
    for (const { request, replyId, answer } of this.queue.splice(0)) this.send(request, replyId, answer)
  }

  private closed(closed: ClosedSocket): void {
    const wasAccepted = this.isAccepted
    this.lose()
    if (closed.reason === 'AUTH_FAIL') this.tellPages(['_yarv_denyauth', null, this.auth.token])
    if (wasAccepted) this.tellPages(['_yarv_closed', closed, this.auth.token])
  }

  /** Answers requests of a lost connection with an error. The server may already have carried them out. */
  private lose(): void {
    this.isAccepted = false
    // Comes first, so that a caller that repeats its request waits for the next connection.
    this.become('DISCONNECTED')
    for (const { answer } of this.pending.values()) answer(lostReply())
    this.pending.clear()
  }

  private become(state: SocketState): void {
    if (state === this.state) return
    this.state = state
    this.tellPages(['_yarv_state', state, this.auth.token])
  }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
