import { v4 as uuid } from 'uuid'
import type { PeerSignal, RoomPeer } from '@/core/protocol/video-room'
import type { PeerLink } from './peer-link'
import { RoomLine } from './room-line'
import { VideoRoom } from './video-room'

/** How long the room may be missing after a lost connection (ms): a restarted server restores its rooms. */
const roomReturnsWithin = 30_000

/** "janus+wss://media.hospital.example/?room=1234" */
export const janusScheme = 'janus+'

interface Publisher {
  id: number
  /** The participant's own entry (`RoomPeer`) as JSON. */
  display?: string
}

/** The data of the server's video room plugin; each event has some of the fields. */
interface RoomNews extends Partial<Publisher> {
  publishers?: Publisher[]
  participants?: (Publisher & { publisher: boolean })[]
  leaving?: number | 'ok'
  unpublished?: number | 'ok'
  private_id?: number
  error?: string
}

interface FromJanus {
  janus: string
  transaction?: string
  sender?: number
  data?: { id: number }
  plugindata?: { data: RoomNews }
  jsep?: RTCSessionDescriptionInit
  error?: { reason: string }
}

type ToJanus = { janus: string; session_id?: number; handle_id?: number } & Record<string, unknown>

/**
 * A room of the media server Janus. Each page sends its video and sound once, and the server forwards them.
 * The page has one connection to send, and one to receive from each other participant.
 */
export class JanusRoom extends VideoRoom {
  private readonly answers = new Map<string, (answer: FromJanus) => void>()
  private readonly userId = uuid()
  private readonly joinedAt = Date.now()
  private line!: RoomLine<ToJanus, FromJanus>
  private session?: number
  private sender?: { handle: number; link: PeerLink }
  private privateId?: number
  /** When the connection was lost; unset once this page is in the room again. */
  private lostAt?: number
  /** The `user_id` of each participant by the id of their feed. */
  private readonly feeds = new Map<number, string>()

  protected connect(): void {
    const line = new RoomLine<ToJanus, FromJanus>(
      { url: this.address.url.slice(janusScheme.length), protocol: 'janus-protocol' },
      () => ({ janus: 'keepalive', session_id: this.session, transaction: uuid() }),
      {
        opened: () =>
          void this.enter().then(
            () => (this.lostAt = undefined),
            (failure: Error) => {
              const isBack = this.lostAt && Date.now() - this.lostAt < roomReturnsWithin
              if (isBack) line.reopen()
              else this.events.ended(failure.message)
            },
          ),
        received: (message) => this.receive(message),
        lost: () => void (this.lostAt ??= Date.now()),
        refused: () => this.events.ended('The call is closed.'),
      },
    )
    this.line = line
    this.life.signal.addEventListener('abort', () => {
      line.send({ janus: 'destroy', session_id: this.session, transaction: uuid() })
      line.close()
      this.sender?.link.close()
    })
  }

  protected ownMediaChanged(line: Parameters<PeerLink['sendTrack']>[0]): void {
    if (!this.sender) return
    const { link, handle } = this.sender
    void link.sendTrack(line).catch(this.events.error)
    void this.tell(handle, { request: 'configure', display: this.display() }).catch(this.events.error)
  }

  private get room(): number | string {
    const room = new URL(this.address.url).searchParams.get('room') ?? ''
    return Number(room) || room
  }

  private ownEntry(): RoomPeer {
    const { userId, joinedAt, address } = this
    return { user_id: userId, user_name: address.user_name, joined_at: joinedAt, ...this.media.state }
  }

  private display(): string {
    return JSON.stringify(this.ownEntry())
  }

  private ask(message: ToJanus): Promise<FromJanus> {
    const transaction = uuid()
    return new Promise((resolve, reject) => {
      this.answers.set(transaction, (answer) => {
        const reason = answer.error?.reason ?? answer.plugindata?.data.error
        if (reason) reject(new Error(reason))
        else resolve(answer)
      })
      this.line.send({ session_id: this.session, ...message, transaction })
    })
  }

  private tell(handle_id: number, body: object, jsep?: RTCSessionDescriptionInit) {
    return this.ask({ janus: 'message', handle_id, body, jsep })
  }

  private async attach(): Promise<number> {
    const { data } = await this.ask({ janus: 'attach', plugin: 'janus.plugin.videoroom' })
    return data!.id
  }

  private async enter() {
    this.answers.clear()
    const isStillKnown = this.session && (await this.ask({ janus: 'claim' }).catch(() => undefined))
    if (isStillKnown && this.sender) return this.catchUp(this.sender)
    // Cleared first, because the connection may be lost again before the new session exists.
    this.sender?.link.close()
    this.sender = undefined
    this.session = undefined
    this.session = (await this.ask({ janus: 'create' })).data!.id
    const handle = await this.attach()
    const { plugindata } = await this.tell(handle, {
      request: 'join',
      ptype: 'publisher',
      room: this.room,
      token: this.address.token,
      display: this.display(),
    })
    const { publishers = [], private_id } = plugindata!.data
    this.privateId = private_id
    this.feeds.clear()
    this.welcome(this.ownEntry(), publishers.map(readDisplay))
    for (const publisher of publishers) this.follow(publisher)
    this.events.changed()
    await this.send(handle)
  }

  /** Exchanges the changes missed while the connection was lost. Media connections that work are kept. */
  private async catchUp({ handle, link }: { handle: number; link: PeerLink }) {
    if (link.state !== 'connected') await link.restart()
    await this.tell(handle, { request: 'configure', display: this.display() })
    const { plugindata } = await this.tell(handle, { request: 'listparticipants', room: this.room })
    const present = (plugindata!.data.participants ?? []).filter(
      (entry) => entry.publisher && readDisplay(entry).user_id !== this.userId,
    )
    for (const feed of this.feeds.keys())
      if (!present.some(({ id }) => id === feed)) this.hear({ leaving: feed })
    for (const entry of present) {
      const isConnected = this.links.get(this.feeds.get(entry.id) ?? '')?.state === 'connected'
      this.hear(isConnected ? entry : { publishers: [entry] })
    }
  }

  private async send(handle: number) {
    const link = this.makeLink(this.ownEntry(), {
      ownTracks: this.media.tracks,
      // Includes the current state, because the user may have switched a device since joining.
      send: this.signals(handle, { request: 'configure', display: this.display() }, ({ jsep }) => {
        if (jsep) void link.receive({ description: jsep }).catch(this.events.error)
      }),
    })
    this.sender = { handle, link }
    await link.call()
  }

  /** Gives a function that sends the signals of a media connection to the server. */
  private signals(handle: number, body: object, answered?: (answer: FromJanus) => void) {
    return (signal: PeerSignal) => {
      if ('candidate' in signal)
        return this.line.send({
          janus: 'trickle',
          session_id: this.session,
          handle_id: handle,
          transaction: uuid(),
          candidate: signal.candidate,
        })
      void this.tell(handle, body, signal.description).then(answered, this.events.error)
    }
  }

  private follow(publisher: Publisher) {
    const peer = readDisplay(publisher)
    this.feeds.set(publisher.id, peer.user_id)
    void this.subscribe(publisher.id, peer).catch(this.events.error)
  }

  private async subscribe(feed: number, peer: RoomPeer) {
    const handle = await this.attach()
    const detach = () =>
      this.line.send({ janus: 'detach', session_id: this.session, handle_id: handle, transaction: uuid() })
    // The participant has left, or has returned with another feed.
    if (!this.feeds.has(feed)) return detach()
    const link = this.makeLink(peer, {
      ownTracks: {},
      send: this.signals(handle, { request: 'start' }),
      closed: detach,
      failed: () => void this.subscribe(feed, link.peer).catch(this.events.error),
    })
    this.keepLink(link)
    const { jsep } = await this.tell(handle, {
      request: 'join',
      ptype: 'subscriber',
      room: this.room,
      token: this.address.token,
      private_id: this.privateId,
      streams: [{ feed }],
    })
    // A newer connection to the participant has replaced this one.
    if (this.links.get(link.peer.user_id) !== link) return
    await link.receive({ description: jsep! })
    this.events.changed()
  }

  private receive(message: FromJanus) {
    // "ack" only confirms the receipt; the answer follows.
    if (message.janus === 'ack') return
    const answer = this.answers.get(message.transaction ?? '')
    if (answer) {
      this.answers.delete(message.transaction!)
      return answer(message)
    }
    const news = message.plugindata?.data
    if (news) this.hear(news)
  }

  private hear({ publishers = [], leaving, unpublished, id, display }: RoomNews) {
    for (const publisher of publishers) {
      this.arrive(readDisplay(publisher))
      this.follow(publisher)
    }
    const gone = Number(leaving ?? unpublished)
    const userId = this.feeds.get(gone)
    this.feeds.delete(gone)
    // The participant may have returned already with another feed.
    if (userId && ![...this.feeds.values()].includes(userId)) this.depart(userId)
    const link = id && display && this.links.get(this.feeds.get(id) ?? '')
    if (link) Object.assign(link.peer, readDisplay({ id, display }))
    this.events.changed()
  }
}

function readDisplay({ id, display }: Publisher): RoomPeer {
  const nobody = { user_id: String(id), user_name: '', joined_at: 0, audio: true, video: true, screen: false }
  try {
    return { ...nobody, ...(JSON.parse(display ?? '') as Partial<RoomPeer>) }
  } catch {
    // Participants who joined with another program have a plain name.
    return { ...nobody, user_name: display ?? '' }
  }
}
