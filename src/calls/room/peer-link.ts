import type { PeerSignal, RoomPeer } from '@/core/protocol/video-room'
import type { Line } from './local-media'
import { lines } from './local-media'

/** "blocked": no way was found for a while; it may still come. */
export type LinkState = 'connected' | 'connecting' | 'blocked'

/** Milliseconds after which somebody waiting should hear that it does not work. */
const patience = 15_000

export interface LinkEnvironment {
  /** Servers that help through firewalls. */
  iceServers: RTCIceServer[]
  ownTracks: Partial<Record<Line, MediaStreamTrack>>
  send(signal: PeerSignal): void
  /** The connection broke, and the other side began it; else the link mends itself. */
  failed?(): void
  closed?(): void
  /** The browser plays no sound before somebody touches the page. */
  soundRefused(): void
}

/**
 * The connection to one other participant, or to a server that stands between them. It has the same three
 * lines from beginning to end, so that nothing needs to be agreed anew when a camera or a screen comes or goes.
 */
export class PeerLink {
  private readonly connection: RTCPeerConnection
  private readonly voice = new Audio()
  private isCaller = false
  private unconnectedSince?: number = Date.now()

  constructor(
    readonly peer: RoomPeer,
    private readonly environment: LinkEnvironment,
  ) {
    this.connection = new RTCPeerConnection({ iceServers: environment.iceServers })
    this.connection.onicecandidate = ({ candidate }) =>
      candidate && environment.send({ candidate: candidate.toJSON() })
    this.connection.onconnectionstatechange = () => {
      const { connectionState } = this.connection
      if (connectionState === 'connected') this.unconnectedSince = undefined
      else this.unconnectedSince ??= Date.now()
      if (connectionState !== 'failed') return
      if (this.isCaller) void this.restart()
      else environment.failed?.()
    }
  }

  get state(): LinkState {
    if (this.unconnectedSince === undefined) return 'connected'
    return Date.now() - this.unconnectedSince < patience ? 'connecting' : 'blocked'
  }

  /** It has begun already, so that a new beginning needs another link. */
  get isUsed(): boolean {
    return this.isCaller || !!this.connection.remoteDescription
  }

  /** The other side has not answered yet. */
  get isCalling(): boolean {
    return this.isCaller && !this.connection.remoteDescription
  }

  async call(): Promise<void> {
    this.isCaller = true
    for (const line of lines) this.connection.addTransceiver(line === 'audio' ? 'audio' : 'video')
    await this.openLines()
    await this.describe(true)
  }

  /** Looks for another way; what was agreed on stays. */
  async restart(): Promise<void> {
    this.connection.restartIce()
    await this.describe()
  }

  async receive(signal: PeerSignal): Promise<void> {
    if ('candidate' in signal) return this.connection.addIceCandidate(signal.candidate)
    await this.connection.setRemoteDescription(signal.description)
    if (signal.description.type !== 'offer') return
    await this.openLines()
    await this.describe()
  }

  /** The track that comes from the other side; it is silent or black while the line is not used. */
  received(line: Line): MediaStreamTrack | undefined {
    return this.connection.getTransceivers()[lines.indexOf(line)]?.receiver.track
  }

  /** Sends the own track, or nothing more. */
  async sendTrack(line: Line): Promise<void> {
    const sender = this.connection.getTransceivers()[lines.indexOf(line)]?.sender
    await sender?.replaceTrack(this.environment.ownTracks[line] ?? null)
  }

  /** 0 to 1. */
  get loudness(): number {
    const [source] = this.connection.getReceivers()[0]?.getSynchronizationSources() ?? []
    return source?.audioLevel ?? 0
  }

  /** Where the voice is heard; not every browser lets the page choose. */
  async playOn(speaker: string): Promise<void> {
    await this.voice.setSinkId?.(speaker)
  }

  async play(): Promise<void> {
    try {
      await this.voice.play()
    } catch (failure) {
      // Otherwise the participant has gone.
      if ((failure as Error).name === 'NotAllowedError') this.environment.soundRefused()
    }
  }

  close(): void {
    this.voice.srcObject = null
    this.connection.close()
    this.environment.closed?.()
  }

  private async openLines() {
    for (const transceiver of this.connection.getTransceivers()) transceiver.direction = 'sendrecv'
    await Promise.all(lines.map((line) => this.sendTrack(line)))
    if (this.voice.srcObject) return
    this.voice.srcObject = new MediaStream([this.received('audio')!])
    void this.play()
  }

  private async describe(isNew?: boolean) {
    await this.connection.setLocalDescription()
    this.environment.send({ description: this.connection.localDescription!.toJSON(), isNew })
  }
}
