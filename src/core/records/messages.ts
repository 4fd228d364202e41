import type { CaseRecord } from './cases'
import type { CallObj } from './calls'
import type { FileObj } from './files'
import type { Priority } from './priority'
import { Upsertable } from './upsertable'

export interface ChatMember {
  user_uid: string
  last_read?: number
  removed?: boolean
  hidden?: boolean
  approved?: boolean
  locked?: boolean
}

/** Stored files that hang on a message. */
export interface AttachedMedia {
  files?: Partial<FileObj>[]
  note?: string
}

/** What a reply quotes. */
export interface ReplyReference {
  msg_id: number
  user_uid?: string
  message?: string
}

export interface MessageMeta {
  reply?: ReplyReference
  [other: string]: unknown
}

export interface MessageBody {
  message?: string
  meta?: MessageMeta
  /** Absent for an ordinary message; upper snake case for everything else. */
  type?: string
  subtext?: string
  logs?: MessageLog[]
  attachedMedia?: AttachedMedia
  attachedPatient?: { patient_uid: string; [field: string]: unknown } | { patient_uid: string }[]
  callObj?: Partial<CallObj>
  case_key?: string
  case?: Partial<CaseRecord>
  quoteMsgObj?: Partial<ThreadMessage>
  priority?: Priority
  [other: string]: unknown
}

export interface MessageLog {
  text?: string
  timestamp?: number
  [other: string]: unknown
}

export interface MessageEdit {
  body?: MessageBody
  timestamp?: number
  edit_timestamp?: number
  user_uid?: string
}

/** What chat and team messages share. */
export interface ThreadMessage {
  /** Rising whole number; a message that is not confirmed yet carries its `key` here. */
  msg_id: number
  body: MessageBody
  /** Epoch milliseconds. */
  timestamp: number
  user_uid: string | null
  history: MessageEdit[]
  edit_timestamp: number | null
  pending: boolean
  /** The client's own mark of a message that it sent, in epoch milliseconds. */
  key?: number
  meta?: MessageMeta
}

export interface ChatMessage extends ThreadMessage {
  group_uid: string | null
}

export interface TeamMessage extends ThreadMessage {
  team_uid: string | null
}

const emptyMessage = {
  body: {},
  timestamp: 0,
  user_uid: null,
  history: [],
  edit_timestamp: null,
  pending: false,
}

export const ThreadContent = Upsertable<ChatMessage, 'msg_id'>('msg_id', { ...emptyMessage, group_uid: null })
export const TeamThreadContent = Upsertable<TeamMessage, 'msg_id'>('msg_id', {
  ...emptyMessage,
  team_uid: null,
})

/** Message types that a sender may choose. */
export const CUSTOM_MSG_TYPES = ['CASE_CLOSING_NOTE', 'CASE_CREATOR_CLOSING_NOTE']

export interface ChatGroup {
  group_uid: string
  label: string | null
  multi: boolean
  /** The private notes of the person who signed in. */
  solo: boolean | null
  date_created: number
  members: ChatMember[]
  first_msg_id: number
  last_chats: Partial<ChatMessage>[] | null
  last_msg_id: number
  image_hash: string | null
  case_keys: string[]
  last_known_case_key: string | null
  is_case: boolean
  creator_uid: string | null
  last_message_timestamp: number
  original_guest_case_key?: string | null
  case_state?: string | null
  _pinned: boolean | null
  _lastMessage: Partial<ChatMessage>
  _myLastRead: number
  _myRemoved: boolean | null
  _myApproved: boolean | null
  _myHidden: boolean | null
  _locked: boolean
  /** Uids of the other members. */
  _members: string[]
  isArchived: boolean | null
  _deactivated: boolean | null
  _label: string | null
  _s: string | null
}

export const ChatThreadGroups = Upsertable<ChatGroup, 'group_uid'>('group_uid', {
  label: null,
  multi: false,
  solo: null,
  date_created: 0,
  members: [],
  first_msg_id: 1,
  last_chats: null,
  last_msg_id: 1,
  image_hash: null,
  case_keys: [],
  last_known_case_key: null,
  is_case: false,
  creator_uid: null,
  last_message_timestamp: 0,
  _pinned: null,
  _lastMessage: {},
  _myLastRead: 0,
  _myRemoved: null,
  _myApproved: null,
  _myHidden: null,
  _locked: false,
  _members: [],
  isArchived: null,
  _deactivated: null,
  _label: null,
  _s: null,
})
