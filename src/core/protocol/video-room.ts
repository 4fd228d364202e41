/** What the participants of a call show of themselves. */
export interface RoomMedia {
  audio: boolean
  video: boolean
  screen: boolean
}

/** A participant as the room knows them; a person who joins on two pages is there twice. */
export interface RoomPeer extends RoomMedia {
  /** Within the room. Whoever comes back with the same meeting token has the same one again. */
  user_id: string
  /** The person. */
  user_name: string
  joined_at: number
}

/** What two participants tell each other to get connected. */
export type PeerSignal =
  /** `isNew` begins a connection, whatever was there before. */
  { description: RTCSessionDescriptionInit; isNew?: boolean } | { candidate: RTCIceCandidateInit }

/** The first message must be "join"; the meeting token says who it is. */
export type ToRoom =
  | { type: 'join'; token: string; media: RoomMedia }
  | { type: 'media'; media: RoomMedia }
  | { type: 'signal'; to: string; signal: PeerSignal }
  | { type: 'ping' }

export type FromRoom =
  /** The answer to "join". Who comes in calls those who are there. */
  | { type: 'welcome'; me: RoomPeer; others: RoomPeer[] }
  /** Also when somebody comes back whose line was broken. */
  | { type: 'joined'; peer: RoomPeer }
  | { type: 'media'; from: string; media: RoomMedia }
  | { type: 'signal'; from: string; signal: PeerSignal }
  | { type: 'left'; from: string }
  | { type: 'pong' }
