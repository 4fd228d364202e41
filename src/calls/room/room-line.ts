const retryAfter = 2000
const pingEvery = 5000
/** After this many pings without any message from the server the connection counts as lost. */
const mostUnanswered = 3

/** The close code with which the server refuses further attempts. */
const refused = 1008

interface RoomLineEvents<FromServer> {
  opened(): void
  received(message: FromServer): void
  /** The connection was lost, and will be opened again. */
  lost?(): void
  refused(): void
}

/** The connection to the server of a video room. Voice and video continue without it. */
export class RoomLine<ToServer, FromServer> {
  private socket!: WebSocket
  private pinging?: ReturnType<typeof setInterval>
  private retry?: ReturnType<typeof setTimeout>
  private unanswered = 0

  constructor(
    private readonly address: { url: string; protocol?: string },
    private readonly ping: () => ToServer | undefined,
    private readonly events: RoomLineEvents<FromServer>,
  ) {
    this.open()
  }

  /** Sends a message, or drops it while there is no connection. */
  send(message: ToServer): void {
    if (this.socket.readyState === WebSocket.OPEN) this.socket.send(JSON.stringify(message))
  }

  /** Closes the connection, and opens a new one after a pause. */
  reopen(): void {
    this.lose()
  }

  close(): void {
    this.drop()
    clearTimeout(this.retry)
  }

  private open() {
    const { url, protocol } = this.address
    this.socket = new WebSocket(url, protocol ? [protocol] : [])
    this.unanswered = 0
    this.socket.onopen = () => this.events.opened()
    this.socket.onmessage = ({ data }) => {
      this.unanswered = 0
      this.events.received(JSON.parse(data as string) as FromServer)
    }
    this.socket.onclose = ({ code }) => this.lose(code)
    this.pinging = setInterval(() => {
      if (++this.unanswered > mostUnanswered) return this.lose()
      const ping = this.ping()
      if (ping) this.send(ping)
    }, pingEvery)
  }

  private lose(code?: number) {
    this.drop()
    if (code === refused) return this.events.refused()
    this.retry = setTimeout(() => this.open(), retryAfter)
    this.events.lost?.()
  }

  private drop() {
    clearInterval(this.pinging)
    Object.assign(this.socket, { onopen: null, onmessage: null, onclose: null })
    this.socket.close(1000)
  }
}
