import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import type { WebSocket } from 'ws'
import { WebSocketServer } from 'ws'
import type { FromRoom, RoomPeer, ToRoom } from '../../src/core/protocol/video-room'
import { callPass } from './calls'
import type { World } from '../world'

type Seat = { peer: RoomPeer; socket: WebSocket }

const path = '/video-rooms/'

/** Milliseconds that a seat is kept for somebody whose line broke; their picture and sound may go on. */
const seatKeptFor = 15_000
/** The codes of a socket that was closed on purpose, and of a page that went. */
const leaving = [1000, 1001, 1005]

/** The rooms in which the participants of calls find each other. Picture and sound go from page to page. */
export class VideoRooms {
  private readonly sockets = new WebSocketServer({ noServer: true })
  private readonly rooms = new Map<string, Map<string, Seat>>()

  constructor(private readonly world: () => World) {}

  /** Takes a connection that is meant for a room. */
  admit(request: IncomingMessage, socket: Duplex, head: Buffer): boolean {
    const { url = '' } = request
    if (!url.startsWith(path)) return false
    this.sockets.handleUpgrade(request, socket, head, (opened) => this.serve(opened, url.slice(path.length)))
    return true
  }

  /** Like a server that restarts: nobody is in any room afterwards. */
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
      // They may be back on another socket.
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
