import { DirectRoom } from './direct-room'
import { JanusRoom, janusScheme } from './janus-room'
import type { RoomAddress, RoomEvents, VideoRoom } from './video-room'

/** The address tells what kind of server the room has. */
export const openRoom = (address: RoomAddress, events: RoomEvents): VideoRoom =>
  new (address.url.startsWith(janusScheme) ? JanusRoom : DirectRoom)(address, events)
