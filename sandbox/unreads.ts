import type { UnreadRequests } from '../src/core/protocol/unreads'
import { unreadCases } from './cases/case-lists'
import { unreadMessages, unreadTeamChats } from './messages/message-records'
import { unreadPatients } from './patients/patient-records'
import type { Handlers, World } from './world'

/** Pushes to these users what they have not read. Call it whenever that may have changed. */
export function pushUnreads(world: World, uids: Iterable<string>): void {
  for (const uid of new Set(uids)) {
    world.push([uid], 'update-unreads', {
      ...unreadMessages(world, uid),
      ...unreadCases(world, uid),
      teams: unreadTeamChats(world, uid),
      patients: unreadPatients(world, uid),
    })
  }
}

export const unreadsHandlers = (world: World): Handlers<UnreadRequests> => ({
  'user-unreads': (_, me) => {
    pushUnreads(world, [me.uid])
    return {}
  },
  // The stand-in server sends no notifications to devices.
  'push-register': () => {},
  'push-notifications-clear': () => {},
})
