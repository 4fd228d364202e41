import type { MeetingPass } from '@/core/protocol/calls'
import type { RoomPeer } from '@/core/protocol/video-room'
import type { ChosenDevices, Line } from './local-media'
import { LocalMedia } from './local-media'
import type { LinkEnvironment, LinkState } from './peer-link'
import { PeerLink } from './peer-link'

export interface Participant extends RoomPeer {
  /** Whether this is the participant of this page. */
  local: boolean
  /** The state of the connection to them; unset for the local participant. */
  link?: LinkState
  audioTrack?: MediaStreamTrack
  videoTrack?: MediaStreamTrack
  screenVideoTrack?: MediaStreamTrack
}

export interface RoomEvents {
  joined(): void
  participantJoined(): void
  participantLeft(): void
  /** The participants or their media have changed. */
  changed(): void
  devicesChanged(): void
  /** Gives the `user_id` of the other participant who speaks. */
  activeSpeakerChanged(userId: string): void
  /** The connection to this participant is blocked. */
  unreachable(userName: string): void
  /** The page could not use the microphone or the camera. */
  devicesRefused(): void
  screenShareRefused(): void
  /** The browser plays no sound because the user has not pressed anything on the page yet. */
  soundRefused(): void
  error(failure: unknown): void
  /** The server has refused or closed the room, or does not answer. */
  ended(reason: string): void
}

export interface RoomAddress extends MeetingPass {
  url: string
  /** The uid of the user. */
  user_name: string
  ice_servers: RTCIceServer[]
}

const listenEvery = 500
/** The least loudness that counts as speech. */
const speechLevel = 0.01
/** After this time a room that does not answer is given up (ms). */
const joinsWithin = 30_000
/** How long the other participants have to return after the connection to the room was lost (ms). */
const returnsWithin = 15_000

/** A video room that this page takes part in. The subclasses connect the participants. */
export abstract class VideoRoom {
  protected readonly media: LocalMedia
  protected readonly links = new Map<string, PeerLink>()
  protected readonly life = new AbortController()
  protected me?: RoomPeer
  /** The participants still missing after a lost connection, with the time at which this page returned. */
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

  /** Opens the connection to the server of the room, and closes it when `life` is aborted. */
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

  /** Closes all connections and switches off the devices. */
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
      // Shows no error if the user has cancelled the browser's dialog.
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

  /** Plays the voices again, after the user has pressed something on the page. */
  playSound(): void {
    for (const link of this.links.values()) void link.play()
  }

  /** Handles that this page has entered the room, for the first time or again after a lost connection. */
  protected welcome(me: RoomPeer, others: RoomPeer[]): void {
    const isReturn = !!this.me
    this.me = me
    for (const userId of this.links.keys()) this.missed.set(userId, Date.now())
    for (const { user_id } of others) this.missed.delete(user_id)
    if (!isReturn) this.events.joined()
  }

  /** Handles a participant who has come or returned. Gives whether they have no connection yet. */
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

  /** Stores the link in place of an earlier one to the same participant. */
  protected keepLink(link: PeerLink): PeerLink {
    const { user_id } = link.peer
    this.links.get(user_id)?.close()
    this.links.set(user_id, link)
    // Removes the old state, so that `watchLinks` reports the new link even if it connects at once.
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

  /** Switches a medium, unless the page has left the room. */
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

  /** Reports the loudest participant as the speaker. Without a speaker yet, even a silent one is reported. */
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
