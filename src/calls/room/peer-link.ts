import type { PeerSignal, RoomPeer } from '@/core/protocol/video-room'
import type { Line } from './local-media'
import { lines } from './local-media'

/** "blocked": not connected for longer than `patience`; it may still connect. */
export type LinkState = 'connected' | 'connecting' | 'blocked'

/** After this time without a connection the user is told (ms). */
const patience = 15_000

export interface LinkEnvironment {
  /** The STUN and TURN servers. */
  iceServers: RTCIceServer[]
  ownTracks: Partial<Record<Line, MediaStreamTrack>>
  send(signal: PeerSignal): void
  /** Called when a connection that the other side began has failed. Otherwise the link restarts it itself. */
  failed?(): void
  closed?(): void
  /** The browser plays no sound because the user has not pressed anything on the page yet. */
  soundRefused(): void
}

/**
 * The connection to one other participant, or to the media server. It always has the same three lines, so
 * that switching a camera or a screen needs no new negotiation.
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

  /** Whether the negotiation has begun. A new one needs a new link. */
  get isUsed(): boolean {
    return this.isCaller || !!this.connection.remoteDescription
  }

  /** Whether this side has called and has no answer yet. */
  get isCalling(): boolean {
    return this.isCaller && !this.connection.remoteDescription
  }

  async call(): Promise<void> {
    this.isCaller = true
    for (const line of lines) this.connection.addTransceiver(line === 'audio' ? 'audio' : 'video')
    await this.openLines()
    await this.describe(true)
  }

  /** Looks for another network path, and keeps the negotiated media. */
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

  /** The track received from the other side; silent or black while the other side sends nothing. */
  received(line: Line): MediaStreamTrack | undefined {
    return this.connection.getTransceivers()[lines.indexOf(line)]?.receiver.track
  }

  /** Sends the current own track of this line, or stops sending if there is none. */
  async sendTrack(line: Line): Promise<void> {
    const sender = this.connection.getTransceivers()[lines.indexOf(line)]?.sender
    await sender?.replaceTrack(this.environment.ownTracks[line] ?? null)
  }

  /** The level of the received voice, from 0 to 1. */
  get loudness(): number {
    const [source] = this.connection.getReceivers()[0]?.getSynchronizationSources() ?? []
    return source?.audioLevel ?? 0
  }

  /** Plays the voice on this speaker, if the browser lets the page choose one. */
  async playOn(speaker: string): Promise<void> {
    await this.voice.setSinkId?.(speaker)
  }

  async play(): Promise<void> {
    try {
      await this.voice.play()
    } catch (failure) {
      // With any other error the participant has left.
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
