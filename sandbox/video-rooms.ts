/*
 * Introduces the participants of a call to each other over WebSockets and relays their signals.
 * admit takes over a matching upgrade request and hands the opened socket to serve, where an
 * accepted join earns a seat in the room; without a seat, media states and signals are refused.
 * The rooms are kept by call uid, and their seats by a random id for each connection, so one
 * person with two pages open has two seats.
 */
import { randomUUID } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import type { WebSocket } from 'ws'
import { WebSocketServer } from 'ws'
import type { FromRoom, RoomPeer, ToRoom } from '../src/core/protocol/video-room'
import { callPerson } from './calls'
import type { World } from './world'

type Seat = { peer: RoomPeer; socket: WebSocket }

const path = '/video-rooms/'

/** The rooms in which the participants of calls find each other. Picture and sound go from page to page. */
export class VideoRooms {
  private readonly sockets = new WebSocketServer({ noServer: true })
  private readonly rooms = new Map<string, Map<string, Seat>>()

  /**
   * Takes a function rather than a world, so that each join looks up the world as it is at that
   * moment.
   */
  constructor(private readonly world: () => World) {}

  /** Takes a connection that is meant for a room. */
  admit(request: IncomingMessage, socket: Duplex, head: Buffer): boolean {
    const { url = '' } = request
    if (!url.startsWith(path)) return false
    this.sockets.handleUpgrade(request, socket, head, (opened) => this.serve(opened, url.slice(path.length)))
    return true
  }

  closeAll(): void {
    for (const socket of this.sockets.clients) socket.terminate()
  }

  private serve(socket: WebSocket, callUid: string) {
    const room = this.rooms.get(callUid) ?? new Map<string, Seat>()
    this.rooms.set(callUid, room)
    const user_id = randomUUID()
    const send = (to: WebSocket | undefined, message: FromRoom) => to?.send(JSON.stringify(message))
    const tellOthers = (message: FromRoom) => {
      for (const [other, { socket }] of room) if (other !== user_id) send(socket, message)
    }

    socket.on('error', () => socket.terminate())
    socket.on('close', () => {
      // Only a connection that had a seat is announced as gone; one that was refused before
      // joining leaves quietly.
      if (room.delete(user_id)) tellOthers({ type: 'left', from: user_id })
      if (!room.size) this.rooms.delete(callUid)
    })
    socket.on('message', (text) => {
      let message: ToRoom
      try {
        message = JSON.parse(String(text))
      } catch {
        return socket.close(1007)
      }
      const seat = room.get(user_id)
      if (message.type === 'join') {
        const user_name = callPerson(this.world(), callUid, message.token)
        if (!user_name || seat) return socket.close(1008, 'REFUSED')
        const me = { user_id, user_name, joined_at: this.world().now(), ...message.media }
        // The welcome goes out before the newcomer gets a seat, so the list of others does not
        // contain the newcomer. Those others then learn of the arrival through tellOthers.
        send(socket, { type: 'welcome', me, others: [...room.values()].map(({ peer }) => peer) })
        room.set(user_id, { peer: me, socket })
        tellOthers({ type: 'joined', peer: me })
      } else if (!seat) {
        socket.close(1008, 'REFUSED')
      } else if (message.type === 'media') {
        // Updates the stored peer in place, so that people who join later find the current media
        // state in their welcome.
        Object.assign(seat.peer, message.media)
        tellOthers({ type: 'media', from: user_id, media: message.media })
      } else {
        // If the addressee has left in the meantime, there is no socket and send drops the signal
        // without an error.
        send(room.get(message.to)?.socket, { type: 'signal', from: user_id, signal: message.signal })
      }
    })
  }
}
