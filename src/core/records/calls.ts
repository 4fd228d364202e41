import { Upsertable } from './upsertable'

export interface CallMember {
  user_uid: string
  state: 'INCALL' | 'LEFT' | string
}

export interface CallObj {
  callUid: string
  members: CallMember[]
  creator: string | null
  initTime: number | null
  endTime: number | null
  attended: string[]
  /** What the call belongs to: a conversation or a team. */
  callType?: string
  uid?: string
  room_url?: string
}

export const CallObjs = Upsertable<CallObj, 'callUid'>('callUid', {
  members: [],
  creator: null,
  initTime: null,
  endTime: null,
  attended: [],
})
