import { command } from '../command'
import { unique } from '../list'
import type { LoadStates, Page } from '../paged-list'
import { loadPage, pageOf } from '../paged-list'
import { perRoot } from '../per-root'
import { loadOnConnection } from '../persevere'
import type { DataOf, Envelope, PushHandlers, ReplyOf } from '../protocol'
import type { ChatGroupCursor, ChatGroupsQuery, ChatPushes } from '../protocol/messages'
import type { NoteReader } from '../records/closing-note'
import { hiddenNoteText, hidesNote } from '../records/closing-note'
import type { ChatGroup, LastMessage } from '../records/messages'
import { Cases } from '../records/cases'
import { ChatThreadGroups } from '../records/messages'
import { tidyBody } from '../records/tidy-body'
import type { Root } from '../root'
import { askFor } from '../pushed'
import { rootMixin } from '../root-mixin'
import { arrangeGroups } from './chat-lists'
import { interruptThread } from './chat-messages'
import { groupLookUp } from './group-look-up'

interface PageOptions {
  forceFetch?: boolean
}

type GroupPushes = Pick<ChatPushes, 'new-chat-group' | 'chat-last-read'>

/** Conversations with their members and last messages, and the loaded pages of them. */
export interface ChatGroupsStore extends PushHandlers<GroupPushes> {
  chatThreadGroupsStore: ChatGroup[]
  groupsLoadStates: LoadStates<ChatGroupCursor>

  pushChatGroup(groups: Partial<ChatGroup> | Partial<ChatGroup>[]): void
  /** The record at once; its fields fill in when the server answers. */
  knownChatThreadGroup(group_uid: string): ChatGroup
  /** Loads these, known or not. Settles when they are stored, with whether the server answered. */
  getKnownChatGroups(group_uids: string[]): Promise<boolean>
  /** Loads one conversation without storing it. */
  getMyChatGroup(query: ChatGroupsQuery): Promise<Partial<ChatGroup> | undefined>
  /** One page of conversations. A page that was loaded before is not asked for again unless forced. */
  getMyChatGroups(query: ChatGroupsQuery, options?: PageOptions): Promise<Page<ChatGroupCursor>>
  getMyMessageGroups(query: ChatGroupsQuery, options?: PageOptions): Promise<Page<ChatGroupCursor>>
  getMyCaseGroups(query: ChatGroupsQuery, options?: PageOptions): Promise<Page<ChatGroupCursor>>
  /** Loads and stores the user's conversations with exactly these people, and gives their uids. */
  fetchMyExistingChatGroupsForMembers(members: string[]): Promise<Envelope<string[]>>
  _chatRemoveGroup(group_uid: string): void

  /** Opens the conversation with these people. */
  newChatGroup(members: string[]): Promise<ReplyOf<'create-chat'>>
  setupSoloChat(): Promise<Envelope>
  chatGroupAddMember(payload: DataOf<'chat-group-add-member'>): Promise<Envelope>
  chatGroupRemoveMember(payload: DataOf<'chat-group-remove-member'>): Promise<Envelope>
  chatGroupMeta(payload: DataOf<'chat-group-meta'>): Promise<Envelope>
  chatGroupLock(payload: DataOf<'chat-group-lock'>): Promise<Envelope>
  groupChatHide(payload: DataOf<'group-chat-hide'>): Promise<Envelope>
  groupApprove(payload: DataOf<'group-approve'>): Promise<Envelope>
  ifChatHiddenUnhide(group_uid: string): Promise<Envelope>
  groupPin(group_uid: string): Promise<Envelope>
  groupUnpin(group_uid: string): Promise<Envelope>

  markGroupRead(group_uid: string): void
  updateLastRead(mark: ChatPushes['chat-last-read']): void
}

/** The route's value in place of a group uid while the user starts a new conversation. */
const routeWord = 'new'

function lastMessage({ last_chats }: Partial<ChatGroup>, me: NoteReader): LastMessage | undefined {
  const last = last_chats?.[0]
  if (!last?.body) return undefined
  const { message, subtext, logs, attachedMedia } = tidyBody(last.body)
  const hasMedia = attachedMedia?.some((file) => !file.deleted)
  const isDeleted = !!last.history?.length && !message?.trim() && !hasMedia
  const text = isDeleted
    ? '(deleted)'
    : message || subtext || logs?.[0] || (hasMedia ? '(media added)' : undefined)
  return {
    timestamp: last.timestamp,
    user_uid: last.user_uid,
    msg_id: last.msg_id,
    text: hidesNote(me, last) ? hiddenNoteText(last.user_uid) : text,
    mine: !logs && last.user_uid === me.user_uid,
  }
}

/**
 * Keeps the known last message if the received one is older, or an earlier version of it, because pushes may
 * overtake an answer.
 */
function upToDate(group: Partial<ChatGroup>, known?: ChatGroup): Partial<ChatGroup> {
  if (!known || group.last_msg_id === undefined || group.last_msg_id > known.last_msg_id) return group
  const [[said], [shown]] = [group.last_chats ?? [], known.last_chats ?? []]
  const isCorrected =
    said?.msg_id === shown?.msg_id && (said?.edit_timestamp ?? 0) < (shown?.edit_timestamp ?? 0)
  if (group.last_msg_id === known.last_msg_id && !isCorrected) return group
  const { last_chats, last_msg_id, last_message_timestamp } = known
  return { ...group, last_chats, last_msg_id, last_message_timestamp }
}

/** Gives a received conversation with the fields that the client derives. */
function derived(
  received: Partial<ChatGroup>,
  known: ChatGroup | undefined,
  me: NoteReader,
): Partial<ChatGroup> {
  const group = upToDate(received, known)
  const members = group.members ?? known?.members ?? []
  const mine = members.find((member) => member.user_uid === me.user_uid)
  return {
    ...group,
    _lastMessage: lastMessage(group, me) ??
      (known?._lastMessage.timestamp ? known._lastMessage : undefined) ?? {
        text: 'No messages.',
        timestamp: group.date_created,
      },
    _locked: members.some((member) => member.locked),
    _members: members.filter((member) => !member.removed && member.user_uid !== me.user_uid),
    isArchived: !!mine?.hidden,
    ...(mine && {
      // Never goes back, because an answer may be older than the user's latest read mark.
      _myLastRead: Math.max(mine.last_read ?? 0, known?._myLastRead ?? 0),
      _myRemoved: !!mine.removed,
      _myHidden: !!mine.hidden,
      _myApproved: !!mine.approved,
    }),
  }
}

/** The conversations that are being unpinned, so that storing them again does not unpin them twice. */
const unpinning = perRoot(() => new Set<string>())

function unpin(root: Root, group_uid: string) {
  const running = unpinning(root)
  if (running.has(group_uid)) return
  running.add(group_uid)
  void root.unpinMsgGroup?.(group_uid).finally(() => running.delete(group_uid))
}

export const _chatGroups = rootMixin<ChatGroupsStore>()({
  ofUser: () => ({ chatThreadGroupsStore: [], groupsLoadStates: {} }),

  created() {
    let soloCheck: ReturnType<typeof setTimeout>
    this.when(this, 'connected', () => {
      // Pages from before the connection was lost may have missed changes.
      this.groupsLoadStates = {}
      groupLookUp(this).retry(
        (uid) => ChatThreadGroups(this.chatThreadGroupsStore).get(uid)?.date_created === 0,
      )
      if (this.config.isGuestApp) return
      clearTimeout(soloCheck)
      soloCheck = setTimeout(() => {
        if (this.wsConnected && !this.soloThread) void this.setupSoloChat()
      }, 5000)
    })
    if (this.config.isGuestApp) return
    loadOnConnection(this, () => this.getMyMessageGroups({ filters: { archived: false, pinned: true } }))
    // Another device may pin a conversation that this page has not loaded.
    this.$watch(
      () => this.userAttr.pinnedMsgGroups,
      (pinned = []) => {
        const groups = ChatThreadGroups(this.chatThreadGroupsStore)
        if (this.wsReady('my-chat-groups'))
          void this.getKnownChatGroups(pinned.filter((group_uid) => !groups.has(group_uid)))
      },
    )
  },

  methods: {
    pushChatGroup(groups) {
      const store = ChatThreadGroups(this.chatThreadGroupsStore)
      const me = this.userObj
      const pinned = this.userAttr.pinnedMsgGroups ?? []
      const noLongerPinned: string[] = []
      const entries: Partial<ChatGroup>[] = []
      for (const group of [groups].flat()) {
        if (!group?.group_uid) {
          console.error('A conversation without uid was pushed')
          continue
        }
        const { group_uid } = group
        try {
          const known = store.get(group_uid)
          const entry = derived(group, known, me)
          // A user who comes back to a group has missed messages: new ones must not follow the old ones.
          if (known?._myRemoved && entry._myRemoved === false) this.resetGroupMessages(group_uid)
          const isLeft = !!entry.isArchived || !!entry._myRemoved
          if (isLeft && pinned.includes(group_uid)) noLongerPinned.push(group_uid)
          entries.push(entry)
        } catch (error) {
          console.error('Part of a conversation is not readable', group_uid, error)
          entries.push(group)
        }
      }
      this.bulkCaseInit(unique(entries.flatMap((entry) => entry.case_keys ?? [])))
      // A message in a case is pushed with its conversation only, so the case is updated from that.
      const talks = entries.flatMap(({ case_keys = [], last_message_timestamp, last_chats }) =>
        case_keys.map((case_key) => ({ case_key, last_message_timestamp, last_chats })),
      )
      Cases(this.casesStore).upsert(talks, 'COMPARE')
      arrangeGroups(this, store.upsert(entries, 'COMPARE'))
      for (const group_uid of noLongerPinned) unpin(this, group_uid)
    },

    knownChatThreadGroup(group_uid) {
      const groups = ChatThreadGroups(this.chatThreadGroupsStore)
      const isNew = !groups.has(group_uid)
      const group = groups.get(group_uid, true)
      if (group.date_created || group_uid === routeWord) return group
      // `want` would not ask again for a conversation that was looked up before and then removed.
      if (isNew) void groupLookUp(this).load([group_uid])
      else groupLookUp(this).want(group_uid)
      return group
    },

    getKnownChatGroups(group_uids) {
      return groupLookUp(this).load(group_uids)
    },

    async getMyChatGroup(query) {
      const { data } = await this.wsApi('my-chat-groups', query)
      return data?.[0]
    },

    async getMyChatGroups(query, { forceFetch = false } = {}) {
      const nothing = { keys: [], hasMore: false, lastLoaded: {} }
      if (query.group_uid === routeWord) return nothing
      if (!this.wsConnected) return { ...nothing, error: 'Not connected' }
      const load = async () => {
        const asked = this.wsApi('my-chat-groups', query)
        const withCases = askFor(this, 'case', () => asked.then(({ cases }) => ({ data: cases })))
        const { reply, store, partly } = await askFor(this, 'group', () => asked)
        if (!reply.error) {
          // Stored first, because the conversations look up cases that are missing.
          await (await withCases).store((cases) => this.pushCase(cases))
          await store((groups) => this.pushChatGroup(groups))
          void this.getKnownChatGroups(partly(reply.data ?? []))
          this.wsCompleted('my-chat-groups')
        }
        return pageOf(
          reply,
          (group) => group.group_uid!,
          ({ group_uid, last_message_timestamp }): ChatGroupCursor => ({
            group_uid: group_uid!,
            last_message_timestamp: last_message_timestamp!,
          }),
        )
      }
      return query.group_uid ? load() : loadPage(this.groupsLoadStates, query, load, forceFetch)
    },

    getMyMessageGroups(query, options) {
      return this.getMyChatGroups({ ...query, cases: false }, options)
    },

    getMyCaseGroups(query, options) {
      return this.getMyChatGroups({ ...query, cases: true }, options)
    },

    async fetchMyExistingChatGroupsForMembers(members) {
      const { reply, store } = await askFor(this, 'group', () =>
        this.wsApi('my-chat-groups-for-members', { members }),
      )
      await store((groups) => this.pushChatGroup(groups))
      return { ...reply, data: reply.data?.map((group) => group.group_uid!) }
    },

    _chatRemoveGroup(group_uid) {
      interruptThread(this, group_uid)
      ChatThreadGroups(this.chatThreadGroupsStore).remove(group_uid)
      arrangeGroups(this)
    },

    async newChatGroup(members) {
      const reply = await this.wsApi('create-chat', members)
      if (reply.data) void this.ifChatHiddenUnhide(reply.data.group_uid)
      return reply
    },

    setupSoloChat: command('solo-chat-group'),
    chatGroupAddMember: command('chat-group-add-member'),
    chatGroupRemoveMember: command('chat-group-remove-member'),
    chatGroupMeta: command('chat-group-meta'),
    chatGroupLock: command('chat-group-lock'),
    groupChatHide: command('group-chat-hide'),
    groupApprove: command('group-approve'),

    async ifChatHiddenUnhide(group_uid) {
      const group = ChatThreadGroups(this.chatThreadGroupsStore).get(group_uid, true)
      if (!group.date_created) await groupLookUp(this).load([group_uid], true)
      return group._myHidden ? this.wsApi('group-chat-unhide', { group_uid }) : {}
    },

    groupPin(group_uid) {
      return setPin(this, 'item-pin', group_uid)
    },
    groupUnpin(group_uid) {
      return setPin(this, 'item-unpin', group_uid)
    },

    markGroupRead(group_uid) {
      const me = this.userObj.user_uid
      const isMine = () =>
        this.casesStore.some(
          (one) => one.group_uid === group_uid && (one.user_uid === me || one.claimed_by === me),
        )
      if (!ChatThreadGroups(this.chatThreadGroupsStore).has(group_uid) && !isMine()) return
      console.log('Mark Group Read OK: ', group_uid)
      void this.wsApi('mark-group-read', group_uid, true)
    },

    updateLastRead({ group_uid, user_uid, last_read }) {
      const group = ChatThreadGroups(this.chatThreadGroupsStore).get(group_uid)
      if (!group) return console.log('Nobody reads here: ', group_uid)
      for (const member of [...group.members, ...group._members]) {
        if (member.user_uid === user_uid) member.last_read = last_read
      }
      if (user_uid === this.userObj.user_uid) group._myLastRead = last_read
    },

    'on-new-chat-group'(group) {
      if (!group?.group_uid) return
      this.trigger('force-image-update', group.group_uid)
      this.pushChatGroup(group)
    },

    'on-chat-last-read'(mark) {
      this.updateLastRead(mark)
    },
  },
})

async function setPin(root: Root, request: 'item-pin' | 'item-unpin', group_uid: string): Promise<Envelope> {
  const reply = await root.wsApi(request, {
    context_id: root.userObj.user_uid!,
    item_id: group_uid,
    item_type: 'chat_group',
  })
  void root.getMyChatGroups({ group_uid })
  return reply
}
