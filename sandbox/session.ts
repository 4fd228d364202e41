/*
 * Supplies an empty set of session handlers, whatever the world.
 */
import type { SessionRequests } from '../src/core/protocol/session'
import type { Handlers, World } from './world'

export const sessionHandlers = (_world: World): Handlers<SessionRequests> => ({})
