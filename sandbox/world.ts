import type { PushName, Pushes, RequestName, Requests } from '../src/core/protocol'
import type { CallsWorld } from './calls'
import type { CasesWorld } from './cases'
import type { FilesWorld } from './files'
import type { IntegrationsWorld } from './integrations'
import type { MessagesWorld } from './messages'
import type { OrgsWorld } from './orgs'
import type { PatientsWorld } from './patients'
import type { PeopleWorld } from './people'
import type { TeamsWorld } from './teams'

/**
 * The small hospital that the stand-in server keeps in memory. Each subject has a
 * file of its own with its part of the world, its beginning and its answers.
 */
export interface World
  extends
    PeopleWorld,
    MessagesWorld,
    PatientsWorld,
    OrgsWorld,
    IntegrationsWorld,
    TeamsWorld,
    CasesWorld,
    CallsWorld,
    FilesWorld {
  /** Sends a push to every page of these people; uids may repeat. */
  push<E extends PushName>(to: Iterable<string>, event: E, data: Pushes[E]): void
  /** Ends these sessions: their pages are told, their sockets closed. */
  endSessions(tokens: string[]): void
}

/** Who sent a request. */
export interface Asker {
  uid: string
  token: string
}

/** An answer for every request of a subject; a request that nobody answers does not compile. */
export type Handlers<R> = {
  [N in keyof R & RequestName]: (
    data: Requests[N]['data'],
    me: Asker,
  ) => Requests[N]['reply'] | Promise<Requests[N]['reply']>
}
