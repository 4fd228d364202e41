import type { Envelope } from '@/core/protocol'
import type { AttachedMedia, MessageBody, MessageMeta, ThreadMessage } from '@/core/records/messages'
import { ChatThreadGroups } from '@/core/records/messages'
import { KnownTeams } from '@/core/records/teams'
import type { Root } from '@/core/root'
import { groupThreads } from '@/core/store/chat-messages'
import { teamThreads } from '@/core/store/team-messages'
import type { SendReply } from '@/core/store/thread-engine'

export interface Reader {
  user_uid: string
  last_read: number
}

export interface ThreadSendOptions {
  /** A failed message that goes out again, with the reply, type and team that it has. */
  resendMsgId?: number
  meta?: MessageMeta
  /** One of `CUSTOM_MSG_TYPES`; teams know none. */
  type?: string
}

/** What conversations and teams both tell about their thread. */
interface ThreadRecord {
  /** The first and the newest message that there are, loaded or not. */
  first_msg_id?: number | null
  last_msg_id?: number | null
  last_message_timestamp?: number | null
  _myLastRead?: number | null
  /** What came since the user was removed is not for them. */
  _myRemoved?: boolean | null
}

/**
 * The messages of a conversation, a case or a team, and what can be done there. A screen makes one for the record
 * that it serves; nothing in `threads/` asks what it belongs to. The fields follow the store.
 */
export interface Thread {
  readonly uid: string
  /** What people call it, if it has a name. */
  readonly name?: string | null
  /** What is loaded: one unbroken run, oldest first, and at its end what is not sent yet. */
  readonly messages: ThreadMessage[]
  /** False until the server has answered what was asked for last. */
  readonly isSynced?: boolean
  /** The newest messages are loaded, and new ones follow them. */
  readonly isComplete?: boolean
  readonly record?: ThreadRecord
  /** Everybody who reads here, the user as well. */
  readonly readers: Reader[]

  /** Loads the newest messages, or those around one. */
  load(aroundMsgId?: number): void
  /** Loads what comes before or after the loaded messages. Whether the server answered. */
  more(direction: 'before' | 'after'): Promise<boolean>
  /** Forgets what is loaded, but for what is not sent yet. */
  reset(): void
  /** It is on the screen: until the end that this gives, no older messages go as new ones come. */
  show(): () => void
  /** The message if it is there; otherwise it is fetched. */
  known(msg_id: number): ThreadMessage | undefined
  markRead(): void

  /** Nothing comes back for a message that is on its way already. */
  send(text: string, options?: ThreadSendOptions): Promise<SendReply | undefined>
  /** Takes back a message that has not been sent; one that has been after all comes back. */
  discard(msg_id: number): Promise<SendReply>
  edit(msg_id: number, body: MessageBody): Promise<Envelope>
  sendMedia(media: AttachedMedia): Promise<Envelope>
  sharePatients(patientUids: string[]): Promise<Envelope>

  /** What is said to whoever shares something here. */
  readonly texts: { upload: string; drop: string; patients: string }

  // Only teams have these.

  /** Lines about what happened are left out. */
  readonly hidesLogs?: boolean
  /** New cases stand in the work list beside the thread, and here only as a log. */
  readonly casesAsLogs?: boolean
  /** The team, for whoever decides who joins it. */
  readonly managedTeam?: string
  /** The message with which the team began; a log says nothing any more once people have talked. */
  readonly openingMsgId?: number | null
}

const readersOf = (members: Partial<Reader>[]): Reader[] =>
  members.flatMap(({ user_uid, last_read }) => (user_uid && last_read ? { user_uid, last_read } : []))

/** The thread of a conversation or of a case. With `team_uid` the user speaks for that team. */
export function groupThread(root: Root, uid: string, team_uid?: string): Thread {
  const group = () => ChatThreadGroups(root.chatThreadGroupsStore).get(uid)
  const threads = () => groupThreads(root)
  return {
    uid,
    get name() {
      return group()?._label
    },
    get messages() {
      return root.chatThreadMessageStore[uid] ?? []
    },
    get isSynced() {
      return root.groupMessagesSynced[uid]
    },
    get isComplete() {
      return threads().isComplete(uid)
    },
    get record() {
      return group()
    },
    get readers() {
      return readersOf(group()?.members.filter((member) => member.approved) ?? [])
    },

    load: (aroundMsgId) => void root.groupMessages(uid, aroundMsgId),
    more: (direction) => threads().more(uid, direction),
    reset: () => root.resetGroupMessages(uid),
    show: () => threads().show(uid),
    known: (msg_id) => root.knownChatMessage(uid, msg_id),
    markRead: () => root.markGroupRead(uid),

    send: (text, options) => root.sendChat(uid, text, { ...options, team_uid }),
    discard: (msg_id) => threads().discard(uid, msg_id),
    edit: (msg_id, body) => root.editChatMessage(uid, msg_id, body),
    sendMedia: (media) => root.sendChatMedia(uid, media, team_uid),
    sharePatients: (patientUids) => root.sendSharePatient(uid, patientUids),

    texts: {
      upload: 'Uploaded files will be shared with the chat group.',
      drop: 'Drop files to add them to the chat.',
      patients: 'Chat members will have view access to shared patient.',
    },
  }
}

/** The chat that everybody in a team shares. */
export function teamThread(root: Root, uid: string): Thread {
  const team = () => KnownTeams(root.knownTeamsStore).get(uid)
  const threads = () => teamThreads(root)
  return {
    uid,
    get name() {
      return team()?.name
    },
    get messages() {
      return root.teamThreadMessageStore[uid] ?? []
    },
    get isSynced() {
      return root.teamMessagesSynced[uid]
    },
    get isComplete() {
      return threads().isComplete(uid)
    },
    get record() {
      return team()
    },
    get readers() {
      return readersOf(team()?.members ?? [])
    },

    load: (aroundMsgId) => void root.teamMessages(uid, aroundMsgId),
    more: (direction) => threads().more(uid, direction),
    reset: () => root.resetTeamMessages(uid),
    show: () => threads().show(uid),
    known: (msg_id) => root.knownTeamMessage(uid, msg_id),
    markRead: () => root.markTeamMessagesRead(uid),

    send: (text, options) => root.sendTeamMessage(uid, text, options),
    discard: (msg_id) => threads().discard(uid, msg_id),
    edit: (msg_id, body) => root.editTeamMessage(uid, msg_id, body),
    sendMedia: (media) => root.sendTeamMedia(uid, media),
    sharePatients: (patientUids) => root.sendTeamSharePatient(uid, patientUids),

    texts: {
      upload: 'Uploaded files will be shared with the team.',
      drop: 'Drop files to add them to the team chat.',
      patients: 'Team members will have view access to shared patient.',
    },

    get hidesLogs() {
      return root.hideChatLogs
    },
    get casesAsLogs() {
      return !root.isMobile && !!team()?.powerlist_enabled && root.hideChatLogs
    },
    get managedTeam() {
      return team()?.myLevel === 'ADMIN' ? uid : undefined
    },
    get openingMsgId() {
      return team()?.first_msg_id
    },
  }
}
