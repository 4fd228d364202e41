import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import type { WebSocket } from 'ws'
import { WebSocketServer } from 'ws'
import type { FromRoom, RoomPeer, ToRoom } from '../../src/core/protocol/video-room'
import { callPass } from './calls'
import type { World } from '../world'

type Seat = { peer: RoomPeer; socket: WebSocket }

const path = '/video-rooms/'

/** How long a participant whose connection broke stays in the room (ms): picture and sound may still work. */
const seatKeptFor = 15_000
/** Close codes of a socket that the page closed, on purpose or because the page was left. */
const leaving = [1000, 1001, 1005]

/**
 * The rooms through which the participants of a call exchange signals. Picture and sound go directly between
 * pages.
 */
export class VideoRooms {
  private readonly sockets = new WebSocketServer({ noServer: true })
  private readonly rooms = new Map<string, Map<string, Seat>>()

  constructor(private readonly world: () => World) {}

  /** Accepts a connection if its address is that of a room; otherwise gives false. */
  admit(request: IncomingMessage, socket: Duplex, head: Buffer): boolean {
    const { url = '' } = request
    if (!url.startsWith(path)) return false
    this.sockets.handleUpgrade(request, socket, head, (opened) => this.serve(opened, url.slice(path.length)))
    return true
  }

  /** Cuts all connections and empties all rooms, as a restart of the server does. */
  closeAll(): void {
    this.rooms.clear()
    for (const socket of this.sockets.clients) socket.terminate()
  }

  private serve(socket: WebSocket, callUid: string) {
    const room = this.rooms.get(callUid) ?? new Map<string, Seat>()
    this.rooms.set(callUid, room)
    let me: RoomPeer | undefined
    const send = (to: WebSocket | undefined, message: FromRoom) => to?.send(JSON.stringify(message))
    const tellOthers = (message: FromRoom) => {
      for (const { peer, socket } of room.values()) if (peer.user_id !== me?.user_id) send(socket, message)
    }
    const leave = () => {
      // The participant may have connected again on another socket.
      if (!me || room.get(me.user_id)?.socket !== socket) return
      room.delete(me.user_id)
      tellOthers({ type: 'left', from: me.user_id })
      if (!room.size && this.rooms.get(callUid) === room) this.rooms.delete(callUid)
    }

    socket.on('error', () => socket.terminate())
    socket.on('close', (code) => {
      if (leaving.includes(code)) leave()
      else setTimeout(leave, seatKeptFor).unref()
    })
    socket.on('message', (text) => {
      let message: ToRoom
      try {
        message = JSON.parse(String(text))
      } catch {
        return socket.close(1007)
      }
      if (message.type === 'ping') return send(socket, { type: 'pong' })
      if (message.type === 'join') {
        const pass = callPass(this.world(), callUid, message.token)
        if (!pass || me) return socket.close(1008, 'REFUSED')
        const joined_at = room.get(pass.seat)?.peer.joined_at ?? this.world().now()
        me = { user_id: pass.seat, user_name: pass.uid, joined_at, ...message.media }
        room.delete(me.user_id)
        send(socket, { type: 'welcome', me, others: [...room.values()].map(({ peer }) => peer) })
        room.set(me.user_id, { peer: me, socket })
        tellOthers({ type: 'joined', peer: me })
      } else if (!me) {
        socket.close(1008, 'REFUSED')
      } else if (message.type === 'media') {
        Object.assign(me, message.media)
        tellOthers({ type: 'media', from: me.user_id, media: message.media })
      } else {
        send(room.get(message.to)?.socket, { type: 'signal', from: me.user_id, signal: message.signal })
      }
    })
  }
}
