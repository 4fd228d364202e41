import type { LineType } from '@/threads/lines/display-line'
import type { CaseRecord } from './cases'
import type { CallObj } from './calls'
import type { FileObj } from './files'
import { tidyBody } from './tidy-body'
import { Upsertable } from './upsertable'

export interface ChatMember {
  user_uid: string
  last_read?: number
  removed?: boolean
  hidden?: boolean
  approved?: boolean
  locked?: boolean
}

/** What an upload or a recording gives to a thread. */
export interface AttachedMedia {
  files?: Partial<FileObj>[]
  note?: string | null
}

export interface MessageMeta {
  /** The id of the message that this one answers. */
  reply?: number
  [other: string]: unknown
}

export interface MessageBody {
  message?: string
  meta?: MessageMeta
  /** Absent for an ordinary message; upper snake case for everything else. */
  type?: string | null
  subtext?: string
  /** Lines about something that happened. */
  logs?: string[]
  attachedMedia?: Partial<FileObj>[]
  /** Patient uids. */
  attachedPatient?: string | string[]
  callObj?: Partial<CallObj>
  case_key?: string
  case?: Partial<CaseRecord>
  quoteMsgObj?: Partial<ThreadMessage>
  /** The team on whose behalf the message was sent. */
  fromTeam?: string
  [other: string]: unknown
}

/** Gives the body of an edited message: the changes, with the other files and subtext as they were. */
export const editedBody = (body: MessageBody, changes: MessageBody): MessageBody => ({
  ...(body.attachedMedia && { attachedMedia: body.attachedMedia }),
  ...(body.subtext && { subtext: body.subtext }),
  ...changes,
})

interface MessageKind {
  line: LineType
  /** Guests see messages of this kind. */
  forGuests: boolean
  isClosingNote?: boolean
  /** Messages of this kind do not occur in team chats. */
  isOnlyInCases?: boolean
}

/** The known values of `type` in a body. Other types are log lines, which guests see, too. */
const messageKinds = {
  NEW_CASE: { line: 'thread-line-case', forGuests: true },
  NEW_CASE_CLAIMED: { line: 'thread-line-case', forGuests: true },
  MESSAGE_FROM_TEAM: { line: 'thread-line-text', forGuests: true },
  /** Closing notes of the team, and of the person who sent the case. */
  CASE_CLOSING_NOTE: { line: 'thread-line-case-closing', forGuests: false, isClosingNote: true },
  CASE_CREATOR_CLOSING_NOTE: { line: 'thread-line-case-closing', forGuests: true, isClosingNote: true },
  CASE_LOG: { line: 'thread-line-log', forGuests: false },
  CASE_CLOSED: { line: 'thread-line-log', forGuests: false },
  CASE_CLOSE_REQUEST: { line: 'thread-line-log', forGuests: false },
  CASE_STATE_CHANGE: { line: 'thread-line-log', forGuests: false },
  CASE_REMOVED: { line: 'thread-line-log', forGuests: false },
  CLAIM_CASE: { line: 'thread-line-log', forGuests: true },
  ABANDON_CASE: { line: 'thread-line-log', forGuests: true },
  ABANDON_CASE_OLD: { line: 'thread-line-log', forGuests: true },
  IDENTIFIERS_UPDATED: { line: 'thread-line-log', forGuests: true, isOnlyInCases: true },
  TEAM_LOG: { line: 'thread-line-log', forGuests: true },
  TEAM_PENDING_JOIN: { line: 'thread-line-log', forGuests: true },
} satisfies Record<string, MessageKind>

/** Gives undefined for an ordinary message and for a type that this client does not know. */
export const kindOf = ({ type }: MessageBody): MessageKind | undefined =>
  (messageKinds as Record<string, MessageKind>)[type ?? '']

/** Gives the message types that a team's chat shows as this kind of line. */
export const teamTypesOf = (line: LineType): string[] =>
  Object.entries<MessageKind>(messageKinds)
    .filter(([, kind]) => kind.line === line && !kind.isOnlyInCases)
    .map(([type]) => type)

/** An earlier version of an edited message. */
export interface MessageVersion {
  body: MessageBody
  timestamp: number
}

/** What chat and team messages share. */
export interface ThreadMessage {
  /** Whole number that increases with each message; the `key` until the server has stored the message. */
  msg_id: number
  body: MessageBody
  /** Epoch milliseconds. */
  timestamp: number
  user_uid: string | null
  history: MessageVersion[]
  edit_timestamp: number | null
  /** Not confirmed by the server: still being sent, or failed. */
  pending: boolean
  /** The client's id for a message that it sent: the time of sending in epoch milliseconds. */
  key?: number
}

export interface ChatMessage extends ThreadMessage {
  group_uid: string | null
  /** The team on whose behalf a pending message is sent. */
  send_from_team?: string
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

/** Keeps the stored message if it was edited later, because a reply may be older than a push. */
function laterVersion<M extends ThreadMessage>(message: Partial<M>, stored?: M): Partial<M> {
  if ((stored?.edit_timestamp ?? 0) > (message.edit_timestamp ?? 0)) return {}
  const body = message.body && tidyBody(message.body)
  return body === message.body ? message : { ...message, body }
}

export const ThreadContent = Upsertable<ChatMessage, 'msg_id'>(
  'msg_id',
  { ...emptyMessage, group_uid: null },
  laterVersion,
)
export const TeamThreadContent = Upsertable<TeamMessage, 'msg_id'>(
  'msg_id',
  { ...emptyMessage, team_uid: null },
  laterVersion,
)

/** Message types that a sender may choose. */
export const CUSTOM_MSG_TYPES = Object.keys(messageKinds).filter((type) => kindOf({ type })?.isClosingNote)

/** What a list row shows of the last message. */
export interface LastMessage {
  text?: string
  timestamp?: number
  user_uid?: string | null
  msg_id?: number
  /** Written by the signed-in user. */
  mine?: boolean
}

export interface ChatGroup {
  group_uid: string
  label: string | null
  multi: boolean
  /** The uid of the user whose private notes these are. */
  solo: string | null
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
  _lastMessage: LastMessage
  _myLastRead: number
  _myRemoved: boolean | null
  _myApproved: boolean | null
  _myHidden: boolean | null
  _locked: boolean
  /** The others who have not been removed. */
  _members: ChatMember[]
  isArchived: boolean | null
  _deactivated: boolean | null
  /** The name to show. */
  _label: string | null
  /** The text to sort by name. */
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
