import type { PeerSignal, RoomPeer } from '@/core/protocol/video-room'
import type { Line } from './local-media'
import { lines } from './local-media'

/**
 * The connection to one other participant. It has the same three lines from beginning to end, so that
 * nothing needs to be agreed anew when a camera or a screen comes or goes.
 */
export class PeerLink {
  private readonly connection = new RTCPeerConnection()
  private readonly voice = new Audio()
  private isCaller = false

  constructor(
    readonly peer: RoomPeer,
    private readonly ownTracks: Partial<Record<Line, MediaStreamTrack>>,
    private readonly send: (signal: PeerSignal) => void,
  ) {
    this.connection.onicecandidate = ({ candidate }) => candidate && send({ candidate: candidate.toJSON() })
    this.connection.onconnectionstatechange = () => {
      if (this.connection.connectionState !== 'failed' || !this.isCaller) return
      this.connection.restartIce()
      void this.describe()
    }
  }

  async call(): Promise<void> {
    this.isCaller = true
    for (const line of lines) this.connection.addTransceiver(line === 'audio' ? 'audio' : 'video')
    await this.openLines()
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
    await sender?.replaceTrack(this.ownTracks[line] ?? null)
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

  close(): void {
    this.voice.srcObject = null
    this.connection.close()
  }

  private async openLines() {
    for (const transceiver of this.connection.getTransceivers()) transceiver.direction = 'sendrecv'
    await Promise.all(lines.map((line) => this.sendTrack(line)))
    if (this.voice.srcObject) return
    this.voice.srcObject = new MediaStream([this.received('audio')!])
    // It ends early when the participant goes.
    this.voice.play().catch((failure) => console.warn('A voice cannot be played', failure))
  }

  private async describe() {
    await this.connection.setLocalDescription()
    this.send({ description: this.connection.localDescription!.toJSON() })
  }
}
