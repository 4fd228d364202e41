/** Which media a participant of a call sends. */
export interface RoomMedia {
  audio: boolean
  video: boolean
  screen: boolean
}

/** A participant as the room knows them; a person who joins on two pages is there twice. */
export interface RoomPeer extends RoomMedia {
  /** Identifies the participant in the room. The same meeting token gives the same id again. */
  user_id: string
  /** The uid of the user. */
  user_name: string
  joined_at: number
}

/** What two participants exchange to set up their connection. */
export type PeerSignal =
  /** `isNew` starts a new connection, which replaces an existing one. */
  { description: RTCSessionDescriptionInit; isNew?: boolean } | { candidate: RTCIceCandidateInit }

/** The first message must be "join"; its meeting token identifies the participant. */
export type ToRoom =
  | { type: 'join'; token: string; media: RoomMedia }
  | { type: 'media'; media: RoomMedia }
  | { type: 'signal'; to: string; signal: PeerSignal }
  | { type: 'ping' }

export type FromRoom =
  /** The answer to "join". The new participant then calls the others. */
  | { type: 'welcome'; me: RoomPeer; others: RoomPeer[] }
  /** Also sent when a participant reconnects. */
  | { type: 'joined'; peer: RoomPeer }
  | { type: 'media'; from: string; media: RoomMedia }
  | { type: 'signal'; from: string; signal: PeerSignal }
  | { type: 'left'; from: string }
  | { type: 'pong' }
