import type { CallRequests } from '../src/core/protocol/calls'
import type { Handlers, World } from './world'

export interface CallsWorld {}

/** Fills this part of the hospital. */
export function seedCalls(_world: World): void {}

export const callsHandlers = (_world: World): Handlers<CallRequests> => ({})
