import { rootMixin } from '../root-mixin'
import type { ChatGroupsStore } from './chat-groups'
import { _chatGroups } from './chat-groups'
import type { ChatListsStore } from './chat-lists'
import { _chatLists } from './chat-lists'
import type { ChatMessagesStore } from './chat-messages'
import { _chatMessages } from './chat-messages'

/** Conversations and their messages. */
export interface MessagesStore extends ChatGroupsStore, ChatListsStore, ChatMessagesStore {}

export const _messages = rootMixin<object>()({ mixins: [_chatGroups, _chatLists, _chatMessages] })
