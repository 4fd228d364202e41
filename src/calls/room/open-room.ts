import { DirectRoom } from './direct-room'
import type { RoomAddress, RoomEvents, VideoRoom } from './video-room'

export const openRoom = (address: RoomAddress, events: RoomEvents): VideoRoom =>
  new DirectRoom(address, events)
