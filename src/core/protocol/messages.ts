import type { CaseRecord } from '../records/cases'
import type { Identifier } from '../records/identifiers'
import type {
  AttachedMedia,
  ChatGroup,
  ChatMessage,
  MessageBody,
  MessageMeta,
  TeamMessage,
} from '../records/messages'
import type { Notice, Request } from './envelope'

/** Where the next page of a conversation list begins. */
export interface ChatGroupCursor {
  group_uid: string
  last_message_timestamp: number
}

export interface ChatGroupFilters {
  archived?: boolean
  pinned?: boolean
  type?: 'single' | 'multi'
  searchString?: string
  /** Case states. */
  state?: string[]
  claimed?: boolean
  createdByUser?: boolean
  olderThan?: Partial<ChatGroupCursor>
}

/** A page of the user's conversations, or with `group_uid` one of them. */
export interface ChatGroupsQuery {
  /** Conversations about cases, instead of all others. */
  cases?: boolean
  filters?: ChatGroupFilters
  group_uid?: string
}

/** Which part of a thread is requested; by default, the newest messages. */
export interface ChunkQuery {
  aroundMsgId?: number
  beforeMsgId?: number
  sinceMsgId?: number
  limit?: number
}

interface InGroup {
  group_uid: string
}

interface InTeam {
  team_uid: string
}

interface NewText {
  message: string
  /** The same for every attempt to send one message; the server stores it once. */
  key: number
  meta?: MessageMeta
}

interface Edit {
  msg_id: number
  body: MessageBody
}

export interface Pin {
  /** Where it is pinned: a user, a conversation or a team. */
  context_id: string
  item_id: string
  item_type: 'chat_group' | 'file'
}

interface ChatRequests {
  'my-chat-groups': Request<ChatGroupsQuery, Partial<ChatGroup>[], { cases: Partial<CaseRecord>[] }>
  'my-chat-groups-for-members': Request<{ members: string[] }, Partial<ChatGroup>[]>
  /** The other members. */
  'create-chat': Request<string[], InGroup>
  'solo-chat-group': Request
  'group-chat-hide': Request<InGroup>
  'group-chat-unhide': Request<InGroup>
  'group-approve': Request<InGroup>
  'chat-group-add-member': Request<InGroup & { user_uids: string[] }>
  'chat-group-remove-member': Request<InGroup & { rm_user_uid: string }>
  /** The image is a data URL. */
  'chat-group-meta': Request<InGroup & { label?: string | null; image?: string }>
  'chat-group-lock': Request<InGroup & { lock: boolean }>
  'item-pin': Request<Pin & { msg_id?: number }>
  'item-unpin': Request<Pin>
  /** The group uid. */
  'mark-group-read': Notice<string>

  'chat-history': Request<InGroup & ChunkQuery, ChatMessage[]>
  'get-chat-message': Request<InGroup & { msg_id: number }, ChatMessage>
  'send-chat-message': Request<
    InGroup & NewText & { team_uid?: string; type?: string },
    unknown,
    { msgObj: ChatMessage }
  >
  'edit-chat-message': Request<InGroup & Edit>
  'send-chat-media': Request<InGroup & { media: AttachedMedia; team_uid?: string }>
  'send-share-patient': Request<InGroup & { patient_uid: string | string[] }>
  'send-chat-logs': Request<InGroup & { team_uid?: string; logs: string[]; meta?: MessageMeta }>

  'validate-identifiers': Request<{ identifiers: Identifier[]; [setting: string]: unknown }>
  'chat-group-update-identifiers': Request<
    InGroup & { identifiers: Identifier[]; identifiers_config?: { patch?: boolean; required?: string } }
  >
}

interface TeamChatRequests {
  'team-message-history': Request<InTeam & ChunkQuery & { exclude?: { types: string[] } }, TeamMessage[]>
  'get-team-message': Request<InTeam & { msg_id: number }, TeamMessage>
  'send-team-message': Request<InTeam & NewText>
  'edit-team-message': Request<InTeam & Edit>
  'send-team-media': Request<InTeam & { media: AttachedMedia }>
  'send-team-share-patient': Request<InTeam & { patient_uid: string | string[] }>
  /** The team uid. */
  'mark-team-messages-read': Notice<string>
}

export interface MessageRequests extends ChatRequests, TeamChatRequests {}

interface ReadMark {
  user_uid: string
  last_read: number
}

export interface ChatPushes {
  'new-chat-message': ChatMessage
  'updated-chat-message': ChatMessage
  'new-chat-group': Partial<ChatGroup>
  'chat-last-read': InGroup & ReadMark
}

export interface TeamChatPushes {
  'new-team-message': TeamMessage
  'updated-team-message': TeamMessage
  'team-message-last-read': InTeam & ReadMark
}

export interface MessagePushes extends ChatPushes, TeamChatPushes {}
