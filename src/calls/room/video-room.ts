import type { FromRoom, RoomPeer, ToRoom } from '@/core/protocol/video-room'
import type { ChosenDevices, Line } from './local-media'
import { LocalMedia } from './local-media'
import { PeerLink } from './peer-link'

export interface Participant extends RoomPeer {
  /** This page's own. */
  local: boolean
  audioTrack?: MediaStreamTrack
  videoTrack?: MediaStreamTrack
  screenVideoTrack?: MediaStreamTrack
}

export interface RoomEvents {
  joined(): void
  participantJoined(): void
  participantLeft(): void
  /** Who is there, or what they show. */
  changed(): void
  devicesChanged(): void
  /** The `user_id` of whoever else is heard. */
  activeSpeakerChanged(userId: string): void
  /** The browser gives no microphone or camera. */
  devicesRefused(): void
  screenShareRefused(): void
  error(failure: unknown): void
}

const retryAfter = 2000
const listenEvery = 500
/** Quieter is no speech. */
const speechLevel = 0.01

const ended = 1008

/** A video room as this page takes part in it. */
export class VideoRoom {
  private readonly media: LocalMedia
  private readonly links = new Map<string, PeerLink>()
  private readonly life = new AbortController()
  private socket?: WebSocket
  private me?: RoomPeer
  private speaker?: string
  private output: string | null = null

  static isSupported(): boolean {
    return 'RTCPeerConnection' in window && !!navigator.mediaDevices
  }

  constructor(
    private readonly address: { url: string; token: string },
    private readonly events: RoomEvents,
  ) {
    this.media = new LocalMedia((line) => this.ownMediaChanged(line))
  }

  async join(): Promise<void> {
    const { signal } = this.life
    const { mediaDevices } = navigator
    mediaDevices.addEventListener('devicechange', () => this.events.devicesChanged(), { signal })
    await this.media.start().catch(() => signal.aborted || this.events.devicesRefused())
    if (signal.aborted) return this.media.stop()
    this.connect()
    const listening = setInterval(() => this.listen(), listenEvery)
    signal.addEventListener('abort', () => clearInterval(listening))
  }

  /** Nothing more is heard of the room afterwards. */
  leave(): void {
    this.life.abort()
    this.socket?.close()
    this.closeLinks()
    this.media.stop()
  }

  participants(): Participant[] {
    if (!this.me) return []
    const { audio, video, screen } = this.media.tracks
    const own = { ...this.me, ...this.media.state, local: true }
    return [
      { ...own, audioTrack: audio, videoTrack: video, screenVideoTrack: screen },
      ...[...this.links.values()].map((link) => ({
        ...link.peer,
        local: false,
        audioTrack: link.received('audio'),
        videoTrack: link.received('video'),
        screenVideoTrack: link.peer.screen ? link.received('screen') : undefined,
      })),
    ]
  }

  get localAudio(): boolean {
    return this.media.isWanted('audio')
  }

  get localVideo(): boolean {
    return this.media.isWanted('video')
  }

  setLocalAudio(isOn: boolean): Promise<void> {
    return this.media.turn('audio', isOn).catch(() => this.events.devicesRefused())
  }

  setLocalVideo(isOn: boolean): Promise<void> {
    return this.media.turn('video', isOn).catch(() => this.events.devicesRefused())
  }

  startScreenShare(): Promise<void> {
    return this.media.turn('screen', true).catch((failure: Error) => {
      // Whoever closes the choice of screens has changed their mind.
      if (!failure.message.includes('by user')) this.events.screenShareRefused()
    })
  }

  stopScreenShare(): Promise<void> {
    return this.media.turn('screen', false)
  }

  /** The devices in use. */
  inputDevices(): { video: string | null; audioInput: string | null; audioOutput: string | null } {
    return {
      video: this.media.device('video'),
      audioInput: this.media.device('audio'),
      audioOutput: this.output,
    }
  }

  setInputDevices(devices: ChosenDevices): Promise<void> {
    return this.media.choose(devices).catch(() => this.events.devicesRefused())
  }

  async setOutputDevice(speaker: string | null): Promise<void> {
    this.output = speaker
    await Promise.all([...this.links.values()].map((link) => link.playOn(speaker ?? '')))
  }

  private connect() {
    const socket = new WebSocket(this.address.url)
    this.socket = socket
    socket.onopen = () => this.send({ type: 'join', token: this.address.token, media: this.media.state })
    socket.onmessage = ({ data }) => this.receive(JSON.parse(data) as FromRoom)
    socket.onclose = ({ code }) => {
      if (this.life.signal.aborted) return
      this.closeLinks()
      this.events.changed()
      if (code === ended) return this.events.error(new Error('The room is closed'))
      const retry = setTimeout(() => this.connect(), retryAfter)
      this.life.signal.addEventListener('abort', () => clearTimeout(retry))
    }
  }

  private send(message: ToRoom) {
    if (this.socket?.readyState === WebSocket.OPEN) this.socket.send(JSON.stringify(message))
  }

  private receive(message: FromRoom) {
    if (this.life.signal.aborted) return
    if (message.type === 'welcome') {
      const isReturn = !!this.me
      this.me = message.me
      for (const peer of message.others) void this.link(peer).call().catch(this.events.error)
      if (!isReturn) this.events.joined()
    } else if (message.type === 'joined') {
      this.link(message.peer)
      this.events.participantJoined()
    } else {
      const link = this.links.get(message.from)
      if (!link) return
      if (message.type === 'signal') {
        // The tracks come with the first description.
        return void link.receive(message.signal).then(this.events.changed, this.events.error)
      }
      if (message.type === 'media') {
        Object.assign(link.peer, message.media)
      } else {
        link.close()
        this.links.delete(message.from)
        this.events.participantLeft()
      }
    }
    this.events.changed()
  }

  private link(peer: RoomPeer): PeerLink {
    const send = (signal: Extract<ToRoom, { type: 'signal' }>['signal']) =>
      this.send({ type: 'signal', to: peer.user_id, signal })
    const link = new PeerLink(peer, this.media.tracks, send)
    if (this.output) void link.playOn(this.output).catch(this.events.error)
    this.links.set(peer.user_id, link)
    return link
  }

  private closeLinks() {
    for (const link of this.links.values()) link.close()
    this.links.clear()
  }

  private ownMediaChanged(line: Line) {
    for (const link of this.links.values()) void link.sendTrack(line).catch(this.events.error)
    this.send({ type: 'media', media: this.media.state })
    if (!this.life.signal.aborted) this.events.changed()
  }

  /** Whoever is loudest speaks; until somebody does, the first of the others stands for them. */
  private listen() {
    const [loudest] = [...this.links.values()].sort((a, b) => b.loudness - a.loudness)
    if (!loudest) return
    const { user_id } = loudest.peer
    const isNew = !this.speaker || !this.links.has(this.speaker)
    if (user_id === this.speaker || (!isNew && loudest.loudness < speechLevel)) return
    this.speaker = user_id
    this.events.activeSpeakerChanged(user_id)
  }
}
