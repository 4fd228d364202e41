import type { ClosedSocket, SocketOptions } from './messages'
import { logger } from './messages'

interface Listeners {
  onopen(): void
  onmessage(text: string): void
  onclose(closed: ClosedSocket): void
}

/** The code that closes the websocket so that it is opened again. */
export const DROPPED = 3333

/** How long the server may take to accept a session (ms). On a dead network, browsers wait for minutes. */
const patience = 20_000

const isMeant = ({ code, reason }: ClosedSocket) =>
  code === 1001 || (code === 1000 && reason !== 'IDLE_TIMEOUT')

/** How long a connection must last to show that the server works, in milliseconds. */
const provenAfter = 10_000

type Timer = ReturnType<typeof setTimeout>

/** A websocket that opens itself again unless it was closed on purpose. */
export class YarvSocket {
  private socket?: WebSocket
  /** How often the socket was opened again since the last connection that lasted. */
  private attempts = 0
  private lostAt = 0
  private reopening?: Timer
  private givingUp?: Timer
  private proving?: Timer

  constructor(
    private readonly options: SocketOptions,
    private readonly listeners: Listeners,
  ) {}

  get readyState(): number {
    return this.socket?.readyState ?? (this.reopening ? WebSocket.CONNECTING : WebSocket.CLOSED)
  }

  /** Opens the socket at once, or after the rest of the pause that follows connections which did not last. */
  open(): void {
    if (this.reopening || this.socket?.readyState === WebSocket.CONNECTING) return
    // The clock of the machine may have been put back.
    const since = Math.max(Date.now() - this.lostAt, 0)
    if (since < this.nextPause) this.openAfter(this.nextPause - since)
    else this.openNow()
  }

  private get nextPause(): number {
    const { timeout = 500 } = this.options
    return timeout * this.attempts
  }

  private openAfter(pause: number): void {
    this.reopening = setTimeout(() => {
      this.log('Reconnecting...')
      this.openNow()
    }, pause)
  }

  private openNow(): void {
    this.close()
    const socket = new WebSocket(this.options.socketPath)
    this.socket = socket
    const whileCurrent =
      <E>(handle: (event: E) => void) =>
      (event: E) => {
        if (socket === this.socket) handle(event)
      }
    socket.onopen = whileCurrent(() => {
      this.log('ws-open')
      this.listeners.onopen()
    })
    socket.onmessage = whileCurrent(({ data }) => this.listeners.onmessage(data))
    const lose = ({ code, reason }: ClosedSocket) => {
      this.close()
      this.lostAt = Date.now()
      if (!isMeant({ code, reason })) this.reconnect()
      this.listeners.onclose({ code, reason })
    }
    socket.onclose = whileCurrent(lose)
    this.givingUp = setTimeout(lose, patience, { code: 1006, reason: '' })
  }

  /**
   * Opens again, at first at once and then after growing pauses. They grow until a connection
   * has lasted: a server in trouble may accept every session and close right away.
   */
  reconnect(): void {
    if (this.reopening) return
    const { maxAttempts = 10 } = this.options
    if (this.attempts >= maxAttempts) return this.log('Stop Attempting!')
    this.openAfter(this.nextPause || 1)
    this.attempts++
  }

  /** The server has accepted the session. */
  hasServed(): void {
    clearTimeout(this.givingUp)
    this.proving = setTimeout(() => (this.attempts = 0), provenAfter)
  }

  send(frame: unknown[]): void {
    this.socket?.send(JSON.stringify(frame))
  }

  /** Closes the socket for good and ignores everything that it still receives. */
  close(code = 1000, reason?: string): void {
    for (const timer of [this.givingUp, this.proving, this.reopening]) clearTimeout(timer)
    this.reopening = undefined
    const { socket } = this
    this.socket = undefined
    socket?.close(code, reason)
  }

  /** Cuts the connection, which opens again by itself. */
  drop(): void {
    this.socket?.close(DROPPED)
  }

  private log(...args: unknown[]): void {
    if (this.options.debug) logger(...args)
  }
}
