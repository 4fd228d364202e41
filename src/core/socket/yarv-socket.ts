import type { ClosedSocket, SocketOptions } from './messages'
import { logger } from './messages'

interface Listeners {
  onopen(): void
  onmessage(text: string): void
  onclose(closed: ClosedSocket): void
}

/** The code that closes the websocket so that it is opened again. */
export const DROPPED = 3333

/** How long the server may take to accept a session, in milliseconds; over a dead network browsers wait for minutes. */
const patience = 20_000

const isMeant = ({ code, reason }: ClosedSocket) =>
  code === 1001 || (code === 1000 && reason !== 'IDLE_TIMEOUT')

/** A websocket that opens itself again unless it was closed on purpose. */
export class YarvSocket {
  private socket?: WebSocket
  private attempts = 0
  private reopening?: ReturnType<typeof setTimeout>
  private givingUp?: ReturnType<typeof setTimeout>

  constructor(
    private readonly options: SocketOptions,
    private readonly listeners: Listeners,
  ) {
    this.open()
  }

  get readyState(): number {
    return this.socket?.readyState ?? WebSocket.CLOSED
  }

  open(): void {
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
      if (!isMeant({ code, reason })) this.reconnect()
      this.listeners.onclose({ code, reason })
    }
    socket.onclose = whileCurrent(lose)
    this.givingUp = setTimeout(lose, patience, { code: 1006, reason: '' })
  }

  /**
   * Opens again, at first at once and then after growing pauses. They grow until the server
   * has accepted a session: in trouble it may open every connection and close it right away.
   */
  reconnect(): void {
    if (this.reopening) return
    const { timeout = 500, maxAttempts = 10 } = this.options
    if (this.attempts >= maxAttempts) return this.log('Stop Attempting!')
    const pause = timeout * this.attempts++ || 1
    this.reopening = setTimeout(() => {
      this.log('Reconnecting...')
      this.open()
    }, pause)
  }

  /** The server has accepted the session: after the next loss the socket opens again at once. */
  hasServed(): void {
    clearTimeout(this.givingUp)
    this.attempts = 0
  }

  send(frame: unknown[]): void {
    this.socket?.send(JSON.stringify(frame))
  }

  /** Closes for good: nothing that this connection still brings is heard. */
  close(code = 1000, reason?: string): void {
    clearTimeout(this.givingUp)
    clearTimeout(this.reopening)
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
