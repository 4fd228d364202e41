import { errands as ofConversations } from '@/threads/errands'
import { startingChat } from './thread/create-case'

export const errands = [...ofConversations, startingChat.tellOfLeft]
