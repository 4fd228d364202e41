import { DirectRoom } from './direct-room'
import { JanusRoom, janusScheme } from './janus-room'
import type { RoomAddress, RoomEvents, VideoRoom } from './video-room'

/** Opens the room with the class for its kind of server, which the scheme of the address tells. */
export const openRoom = (address: RoomAddress, events: RoomEvents): VideoRoom =>
  new (address.url.startsWith(janusScheme) ? JanusRoom : DirectRoom)(address, events)
