import type { MeetingPass } from '@/core/protocol/calls'
import type { RoomPeer } from '@/core/protocol/video-room'
import type { ChosenDevices, Line } from './local-media'
import { LocalMedia } from './local-media'
import type { LinkEnvironment, LinkState } from './peer-link'
import { PeerLink } from './peer-link'

export interface Participant extends RoomPeer {
  /** This page's own. */
  local: boolean
  /** Whether anything of them arrives; nothing for the own entry. */
  link?: LinkState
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
  /** No way to this person was found for a while. */
  unreachable(userName: string): void
  /** The browser gives no microphone or camera. */
  devicesRefused(): void
  screenShareRefused(): void
  /** The browser plays no sound before somebody touches the page. */
  soundRefused(): void
  error(failure: unknown): void
  /** The room lets nobody in, or no longer. */
  ended(reason: string): void
}

export interface RoomAddress extends MeetingPass {
  url: string
  /** The own uid. A server that stands in for the hospital's knows it by the token. */
  user_name: string
  ice_servers: RTCIceServer[]
}

const listenEvery = 500
/** Quieter is no speech. */
const speechLevel = 0.01
/** Milliseconds until a room that does not answer is given up. */
const joinsWithin = 30_000
/** Milliseconds that the others have to come back after the line to the room broke. */
const returnsWithin = 15_000

/** A video room as this page takes part in it. How the participants reach each other is up to the kind of room. */
export abstract class VideoRoom {
  protected readonly media: LocalMedia
  protected readonly links = new Map<string, PeerLink>()
  protected readonly life = new AbortController()
  protected me?: RoomPeer
  /** Who has not come back since the line to the room broke, with the time of the own return. */
  private readonly missed = new Map<string, number>()
  private linkStates = ''
  private speaker?: string
  private output: string | null = null

  static isSupported(): boolean {
    return 'RTCPeerConnection' in window && !!navigator.mediaDevices
  }

  constructor(
    protected readonly address: RoomAddress,
    protected readonly events: RoomEvents,
  ) {
    this.media = new LocalMedia((line) => {
      if (this.life.signal.aborted) return
      this.ownMediaChanged(line)
      this.events.changed()
    })
  }

  /** Opens the line to the room's server, for as long as the life of the room. */
  protected abstract connect(): void
  protected abstract ownMediaChanged(line: Line): void

  async join(): Promise<void> {
    const { signal } = this.life
    const { mediaDevices } = navigator
    mediaDevices.addEventListener('devicechange', () => this.events.devicesChanged(), { signal })
    await this.media.start().catch(() => signal.aborted || this.events.devicesRefused())
    if (signal.aborted) return this.media.stop()
    this.connect()
    const listening = setInterval(() => this.listen(), listenEvery)
    const waiting = setTimeout(() => this.me || this.events.ended('The call does not answer.'), joinsWithin)
    signal.addEventListener('abort', () => {
      clearInterval(listening)
      clearTimeout(waiting)
    })
  }

  /** Nothing more is heard of the room afterwards. */
  leave(): void {
    this.life.abort()
    for (const link of this.links.values()) link.close()
    this.links.clear()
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
        link: link.state,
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
    return this.turn('audio', isOn).catch(() => this.events.devicesRefused())
  }

  setLocalVideo(isOn: boolean): Promise<void> {
    return this.turn('video', isOn).catch(() => this.events.devicesRefused())
  }

  startScreenShare(): Promise<void> {
    return this.turn('screen', true).catch((failure: Error) => {
      // Whoever closes the choice of screens has changed their mind.
      if (!failure.message.includes('by user')) this.events.screenShareRefused()
    })
  }

  stopScreenShare(): Promise<void> {
    return this.turn('screen', false)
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

  /** Once more, now that somebody has touched the page. */
  playSound(): void {
    for (const link of this.links.values()) void link.play()
  }

  /** The room has let this page in, perhaps once more. */
  protected welcome(me: RoomPeer, others: RoomPeer[]): void {
    const isReturn = !!this.me
    this.me = me
    for (const userId of this.links.keys()) this.missed.set(userId, Date.now())
    for (const { user_id } of others) this.missed.delete(user_id)
    if (!isReturn) this.events.joined()
  }

  /** Somebody has come, or come back: then what connects them is kept. */
  protected arrive(peer: RoomPeer): boolean {
    this.missed.delete(peer.user_id)
    const link = this.links.get(peer.user_id)
    if (link) Object.assign(link.peer, peer)
    else this.events.participantJoined()
    return !link
  }

  protected makeLink(
    peer: RoomPeer,
    ways: Pick<LinkEnvironment, 'send' | 'failed' | 'closed' | 'ownTracks'>,
  ): PeerLink {
    return new PeerLink(peer, {
      ...ways,
      iceServers: this.address.ice_servers,
      soundRefused: () => this.events.soundRefused(),
    })
  }

  /** Takes the place of an earlier connection to the same person. */
  protected keepLink(link: PeerLink): PeerLink {
    const { user_id } = link.peer
    this.links.get(user_id)?.close()
    this.links.set(user_id, link)
    // It may be connected before the next look, and that is news again.
    this.linkStates = this.linkStates.replace(`${user_id} connected`, '')
    if (this.output) void link.playOn(this.output).catch(this.events.error)
    return link
  }

  protected depart(userId: string): void {
    this.missed.delete(userId)
    const link = this.links.get(userId)
    if (!link) return
    link.close()
    this.links.delete(userId)
    this.events.participantLeft()
    this.events.changed()
  }

  /** Whoever has left the room opens no microphone any more. */
  private async turn(line: Line, isOn: boolean) {
    if (!this.life.signal.aborted) await this.media.turn(line, isOn)
  }

  private listen() {
    for (const [userId, since] of this.missed) {
      const isBack = this.links.get(userId)?.state === 'connected'
      if (!isBack && Date.now() - since > returnsWithin) this.depart(userId)
    }
    this.watchLinks()
    this.findSpeaker()
  }

  private watchLinks() {
    const states = [...this.links].map(([userId, { state }]) => `${userId} ${state}`)
    if (states.join() === this.linkStates) return
    for (const [userId, { state, peer }] of this.links)
      if (state === 'blocked' && !this.linkStates.includes(`${userId} blocked`))
        this.events.unreachable(peer.user_name)
    this.linkStates = states.join()
    this.events.changed()
  }

  /** Whoever is loudest speaks; until somebody does, the first of the others stands for them. */
  private findSpeaker() {
    const [loudest] = [...this.links.values()].sort((a, b) => b.loudness - a.loudness)
    if (!loudest) return
    const { user_id } = loudest.peer
    const isNew = !this.speaker || !this.links.has(this.speaker)
    if (user_id === this.speaker || (!isNew && loudest.loudness < speechLevel)) return
    this.speaker = user_id
    this.events.activeSpeakerChanged(user_id)
  }
}
