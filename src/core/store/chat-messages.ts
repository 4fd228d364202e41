import { useActiveEnabledActions } from '../active-actions'
import { command } from '../command'
import { forgetPreviews } from '../link-previews'
import { isPlainObj } from '../list'
import { perRoot } from '../per-root'
import type { DataOf, Envelope, PushHandlers, ReplyOf } from '../protocol'
import type { ChatPushes, ChunkQuery } from '../protocol/messages'
import type { AttachedMedia, ChatMessage, MessageBody, MessageMeta } from '../records/messages'
import { ChatThreadGroups, CUSTOM_MSG_TYPES, ThreadContent } from '../records/messages'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'
import { processHtmlTags, processText } from '../text'
import { groupLookUp } from './group-look-up'
import type { SendReply } from './thread-engine'
import { Threads } from './thread-engine'
import { threadSharing } from './thread-sharing'

export interface SendOptions {
  /** The `msg_id` of the failed message that is sent again, with the reply, type and team that it had. */
  resendMsgId?: number
  meta?: MessageMeta
}

export interface ChatSendOptions extends SendOptions {
  /** The team on whose behalf the user writes. */
  team_uid?: string
  type?: string
}

type ThreadPushes = Pick<ChatPushes, 'new-chat-message' | 'updated-chat-message'>

/** The messages of conversations. */
export interface ChatMessagesStore extends PushHandlers<ThreadPushes> {
  /** The loaded messages of each conversation: one unbroken run, oldest first, unconfirmed ones last. */
  chatThreadMessageStore: Record<string, ChatMessage[]>
  /** Messages that were asked for one by one. */
  searchChatThreadMessageStore: Record<string, ChatMessage[]>
  /** Whether the latest load brought messages. */
  groupMessagesSynced: Record<string, boolean>

  pushMessage(messages: ChatMessage | ChatMessage[], group_uid?: string): void
  /** Gives the conversation's list at once, and loads its newest messages, or those around one. */
  groupMessages(group_uid: string, aroundMsgId?: number): ChatMessage[]
  /** Loads the newest messages for a screen that still waits for the record of its conversation. */
  loadGroupMessagesAhead(group_uid: string): void
  /** Empties the conversation's list, except for unsent messages. */
  resetGroupMessages(group_uid: string): void
  /** Loads messages without storing them. */
  getChunkChatMessages(group_uid: string, query?: ChunkQuery): Promise<ChatMessage[]>
  /** Gives the message if it is loaded; otherwise asks for it. */
  knownChatMessage(group_uid: string, msg_id: number): ChatMessage | undefined
  syncKnownChatMessage(group_uid: string, msg_id: number): Promise<void>

  /**
   * Shows the message at once and sends it. After a failure it stays in the list, to be sent again. Gives
   * nothing if it is being sent already, or if the user has changed.
   */
  sendChat(
    group_uid: string,
    text: string,
    options?: ChatSendOptions | string,
    resendMsgId?: number,
  ): Promise<SendReply<ChatMessage> | undefined>
  editChatMessage(group_uid: string, msg_id: number, body: MessageBody): Promise<Envelope>
  sendChatMedia(group_uid: string, media: AttachedMedia, team_uid?: string): Promise<Envelope>
  sendSharePatient(group_uid: string, patient_uid: string | string[]): Promise<Envelope>
  sendLogs(
    group_uid: string,
    logs: string[],
    options?: Pick<DataOf<'send-chat-logs'>, 'team_uid' | 'meta'>,
  ): Promise<Envelope>
  validateIdentifiers(payload: DataOf<'validate-identifiers'>): Promise<ReplyOf<'validate-identifiers'>>
  groupUpdateIdentifiers(payload: DataOf<'chat-group-update-identifiers'>): Promise<Envelope>
}

/** The messages of all conversations. */
export const groupThreads = perRoot(
  (root) => {
    const storedGroup = (group_uid: string) => ChatThreadGroups(root.chatThreadGroupsStore).get(group_uid)
    return new Threads<ChatMessage>({
      root,
      name: 'chat',
      records: ThreadContent,
      lists: root.chatThreadMessageStore,
      singles: root.searchChatThreadMessageStore,
      synced: root.groupMessagesSynced,
      nameOf: (group_uid) => storedGroup(group_uid)?._label,
      fetchChunk: (group_uid, query) => root.wsApi('chat-history', { group_uid, ...query }),
      fetchSingle: (group_uid, msg_id) => root.wsApi('get-chat-message', { group_uid, msg_id }),
      newestId: (group_uid) => storedGroup(group_uid)?.last_msg_id ?? 0,
      raiseNewest(group_uid, message) {
        const group = storedGroup(group_uid)
        if (!group || message.msg_id <= group.last_msg_id) return
        group.last_msg_id = message.msg_id
        if (!group.last_chats?.[0]) group.last_chats = [message]
      },
      refresh: (group_uid) => void groupLookUp(root).load([group_uid]),
      deliver: ({ group_uid, send_from_team, key, body: { message, meta, type } }) =>
        root.wsApi('send-chat-message', {
          group_uid: group_uid!,
          team_uid: send_from_team,
          message: message!,
          key: key!,
          meta,
          type: type!,
        }),
      edit: (group_uid, msg_id, body) => root.editChatMessage(group_uid, msg_id, body),
    })
  },
  (root) => root.chatThreadMessageStore,
)

export const groupSharing = threadSharing('chat', groupThreads)

/** Marks the loaded messages as incomplete, because the user no longer receives new ones. */
export const interruptThread = (root: Root, group_uid: string): void =>
  groupThreads(root).interrupt(group_uid)

export const _chatMessages = rootMixin<ChatMessagesStore>()({
  ofUser: () => ({
    chatThreadMessageStore: {},
    searchChatThreadMessageStore: {},
    groupMessagesSynced: {},
  }),

  created() {
    this.when(this, 'connected', () => groupThreads(this).reconnected())
    this.when(this, 'logout-complete', () => useActiveEnabledActions().clear())
    // Also without a session, because a reload after signing out may interrupt the deletion.
    for (const event of ['logout-complete', 'no-credentials'] as const) this.when(this, event, forgetPreviews)
  },

  methods: {
    pushMessage(messages, group_uid) {
      const list = [messages].flat()
      const uid = group_uid ?? list[0]?.group_uid
      if (uid) groupThreads(this).receive(uid, list)
    },

    groupMessages(group_uid, aroundMsgId) {
      return groupThreads(this).load(group_uid, aroundMsgId)
    },

    loadGroupMessagesAhead(group_uid) {
      groupThreads(this).loadAhead(group_uid)
    },

    resetGroupMessages(group_uid) {
      groupThreads(this).reset(group_uid)
    },

    async getChunkChatMessages(group_uid, query) {
      return (await this.wsApi('chat-history', { group_uid, ...query })).data ?? []
    },

    knownChatMessage(group_uid, msg_id) {
      return groupThreads(this).known(group_uid, msg_id)
    },

    async syncKnownChatMessage(group_uid, msg_id) {
      await groupThreads(this).fetchSingle(group_uid, msg_id)
    },

    async sendChat(group_uid, text, options = {}, olderResendMsgId) {
      const isOlderForm = typeof options === 'string' || !!olderResendMsgId
      if (isOlderForm) console.warn('sendChat takes the team and the message to resend as options')
      const {
        team_uid,
        meta,
        type,
        resendMsgId = olderResendMsgId,
      } = typeof options === 'string' ? ({ team_uid: options } as ChatSendOptions) : options
      const reply = await groupThreads(this).send(group_uid, text, resendMsgId, {
        group_uid,
        user_uid: this.userObj.user_uid,
        send_from_team: team_uid,
        body: {
          ...(isPlainObj(meta) && { meta }),
          ...(type && CUSTOM_MSG_TYPES.includes(type) && { type }),
        },
      })
      if (reply && !reply.error) void this.ifChatHiddenUnhide(group_uid)
      return reply
    },

    editChatMessage(group_uid, msg_id, body) {
      const { attachedMedia, message } = body
      // Deleting the last file deletes the message; its history keeps the text.
      const isDeleted = !!attachedMedia?.length && attachedMedia.every((file) => file.deleted)
      const changed = { ...body, message: isDeleted ? '' : processText(message ?? '') }
      const answer = groupSharing.correct(this, group_uid, msg_id, changed, () =>
        this.wsApi('edit-chat-message', { group_uid, msg_id, body: changed }),
      )
      return groupThreads(this).edited(group_uid, msg_id, changed, answer)
    },

    async sendChatMedia(group_uid, media, team_uid) {
      const reply = await groupSharing.shareFiles(this, group_uid, media, () => {
        const note = media.note && processHtmlTags(media.note)
        return this.wsApi('send-chat-media', { group_uid, media: { ...media, note }, team_uid })
      })
      if (!reply.error) void this.ifChatHiddenUnhide(group_uid)
      return reply
    },

    async sendSharePatient(group_uid, patient_uid) {
      const reply = await groupSharing.sharePatients(this, group_uid, [patient_uid].flat(), (uids) =>
        this.wsApi('send-share-patient', { group_uid, patient_uid: uids }),
      )
      if (!reply.error) void this.ifChatHiddenUnhide(group_uid)
      return reply
    },

    async sendLogs(group_uid, logs, { team_uid, meta } = {}) {
      return logs.length ? this.wsApi('send-chat-logs', { group_uid, team_uid, logs, meta }) : {}
    },

    validateIdentifiers: command('validate-identifiers'),
    groupUpdateIdentifiers: command('chat-group-update-identifiers'),

    'on-new-chat-message'(message) {
      this.pushMessage(message)
    },

    'on-updated-chat-message'(message) {
      const { group_uid, msg_id } = message
      if (!group_uid) return
      groupThreads(this).correct(group_uid, message)
      // The list of conversations shows the last message.
      const group = ChatThreadGroups(this.chatThreadGroupsStore).get(group_uid)
      if (group?.last_chats?.[0]?.msg_id === msg_id) this.pushChatGroup({ group_uid, last_chats: [message] })
    },
  },
})
