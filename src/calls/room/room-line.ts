const retryAfter = 2000
const pingEvery = 5000
/** So many pings without a word from the server mean that the line is dead, whatever the socket believes. */
const mostUnanswered = 3

/** The code of a server that wants no further try. */
const refused = 1008

interface RoomLineEvents<FromServer> {
  opened(): void
  received(message: FromServer): void
  /** It comes back by itself. */
  lost?(): void
  refused(): void
}

/** The connection to the server of a video room. Voice and picture go on without it. */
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

  /** What is sent while the line is down is lost. */
  send(message: ToServer): void {
    if (this.socket.readyState === WebSocket.OPEN) this.socket.send(JSON.stringify(message))
  }

  /** For another try with the server. */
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
