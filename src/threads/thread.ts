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
  /** Id of a failed message, which is sent again with its own reply, type and team. */
  resendMsgId?: number
  meta?: MessageMeta
  /** One of `CUSTOM_MSG_TYPES`; not for teams. */
  type?: string
}

/** The fields that the records of conversations and teams share. */
interface ThreadRecord {
  /** The first and the newest message of the thread, loaded or not. */
  first_msg_id?: number | null
  last_msg_id?: number | null
  last_message_timestamp?: number | null
  _myLastRead?: number | null
  /** The user was removed, and may not see newer messages. */
  _myRemoved?: boolean | null
}

/**
 * The messages of a conversation, a case or a team, and the actions on them. A screen creates one for its
 * record, so that nothing in `threads/` depends on the kind of record. The fields follow the store.
 */
export interface Thread {
  readonly uid: string
  /** The name that users see, if there is one. */
  readonly name?: string | null
  /** The loaded messages without a gap, oldest first, followed by those that are not sent yet. */
  readonly messages: ThreadMessage[]
  /** False until the server has answered the latest request. */
  readonly isSynced?: boolean
  /** The newest messages are loaded, and new ones follow them. */
  readonly isComplete?: boolean
  readonly record?: ThreadRecord
  /** All members who have read the thread, including the user. */
  readonly readers: Reader[]

  /** Loads the newest messages, or those around one. */
  load(aroundMsgId?: number): void
  /** Loads messages before or after the loaded ones. Gives whether the server answered. */
  more(direction: 'before' | 'after'): Promise<boolean>
  /** Removes the loaded messages, except for those that are not sent yet. */
  reset(): void
  /** Keeps older messages loaded while the thread is on screen. Gives a function that ends this. */
  show(): () => void
  /** Gives a loaded message. Fetches it if it is not loaded. */
  known(msg_id: number): ThreadMessage | undefined
  markRead(): void

  /** Gives undefined if the message is being sent already. */
  send(text: string, options?: ThreadSendOptions): Promise<SendReply | undefined>
  /** Discards a message that has not been sent. If the server has it after all, the reply contains it. */
  discard(msg_id: number): Promise<SendReply>
  edit(msg_id: number, body: MessageBody): Promise<Envelope>
  sendMedia(media: AttachedMedia): Promise<Envelope>
  sharePatients(patientUids: string[]): Promise<Envelope>

  /** Texts for users who share something here. */
  readonly texts: { upload: string; drop: string; patients: string }

  // Only teams have these.

  /** Log lines are left out. */
  readonly hidesLogs?: boolean
  /** New cases are in the work list beside the thread, and here only as a log. */
  readonly casesAsLogs?: boolean
  /** Uid of the team, if the user manages its members. */
  readonly managedTeam?: string
  /** The first message of the team. If it is a log, it is left out once members have written. */
  readonly openingMsgId?: number | null
}

const readersOf = (members: Partial<Reader>[]): Reader[] =>
  members.flatMap(({ user_uid, last_read }) => (user_uid && last_read ? { user_uid, last_read } : []))

/**
 * Gives the thread of a conversation or of a case. With `team_uid`, the user writes in the name of that team.
 */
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

/** Gives the thread that all members of a team share. */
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
