import type { MessageRequests } from '../src/core/protocol/messages'
import type { Handlers, World } from './world'

export interface MessagesWorld {}

/** Fills this part of the hospital. */
export function seedMessages(_world: World): void {}

export const messagesHandlers = (_world: World): Handlers<MessageRequests> => ({})
