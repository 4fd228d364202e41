import type { FromRoom, PeerSignal, RoomPeer, ToRoom } from '@/core/protocol/video-room'
import type { Line } from './local-media'
import type { PeerLink } from './peer-link'
import { RoomLine } from './room-line'
import { VideoRoom } from './video-room'

/** A room in which the pages send video and sound directly to each other. The server only relays signals. */
export class DirectRoom extends VideoRoom {
  private line?: RoomLine<ToRoom, FromRoom>

  protected connect(): void {
    const { url, token } = this.address
    const line = new RoomLine<ToRoom, FromRoom>({ url }, () => ({ type: 'ping' }), {
      opened: () => line.send({ type: 'join', token, media: this.media.state }),
      received: (message) => this.receive(message),
      refused: () => this.events.ended('The call is closed.'),
    })
    this.line = line
    this.life.signal.addEventListener('abort', () => line.close())
  }

  protected ownMediaChanged(line: Line): void {
    for (const link of this.links.values()) void link.sendTrack(line).catch(this.events.error)
    this.line?.send({ type: 'media', media: this.media.state })
  }

  private linkTo(peer: RoomPeer) {
    const send = (signal: PeerSignal) => this.line!.send({ type: 'signal', to: peer.user_id, signal })
    return this.keepLink(this.makeLink(peer, { send, ownTracks: this.media.tracks }))
  }

  private receive(message: FromRoom) {
    if (message.type === 'pong') return
    if (message.type === 'welcome') {
      this.welcome(message.me, message.others)
      for (const peer of message.others) {
        const known = this.links.get(peer.user_id)
        if (known?.state === 'connected') Object.assign(known.peer, peer)
        else void this.linkTo(peer).call().catch(this.events.error)
      }
    } else if (message.type === 'joined') {
      const { peer } = message
      // A new participant calls the others. A call that this page has begun meanwhile did not reach them.
      if (this.arrive(peer) || this.links.get(peer.user_id)!.isCalling) this.linkTo(peer)
    } else if (message.type === 'left') {
      this.depart(message.from)
    } else {
      const link = this.links.get(message.from)
      if (!link) return
      if (message.type === 'signal') return this.takeSignal(link, message.signal)
      Object.assign(link.peer, message.media)
    }
    this.events.changed()
  }

  private takeSignal(link: PeerLink, signal: PeerSignal) {
    const isNew = 'description' in signal && signal.isNew && link.isUsed
    // Both sides have begun a call. The other side's is older, and it will answer the one of this page.
    if (isNew && link.isCalling) return
    // Reports the change, because the tracks arrive with the first description.
    void (isNew ? this.linkTo(link.peer) : link).receive(signal).then(this.events.changed, this.events.error)
  }
}
