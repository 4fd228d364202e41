import { closingCase } from '@/cases/closing'
import { errands as ofConversations } from '@/threads/errands'

export const errands = [...ofConversations, closingCase.tellOfLeft]
