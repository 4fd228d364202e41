import type { UnreadRequests } from '../src/core/protocol/unreads'
import type { Handlers, World } from './world'

/** Tells these people what they have not read; call it whenever that may have changed. */
export function pushUnreads(_world: World, _uids: Iterable<string>): void {}

export const unreadsHandlers = (_world: World): Handlers<UnreadRequests> => ({})
