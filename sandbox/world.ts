import type { PushName, Pushes, RequestName, Requests } from '../src/core/protocol'
import type { AccountsWorld } from './account/accounts'
import type { AdminWorld } from './admin/admin-records'
import type { CallsWorld } from './calls/calls'
import type { CasesWorld } from './cases/cases'
import type { FilesWorld } from './files/files'
import type { GuestsWorld } from './guest/guests'
import type { IntegrationsWorld } from './account/integrations'
import type { LookupsWorld } from './account/lookups'
import type { MediaWorld } from './files/media'
import type { MessagesWorld } from './messages/group-records'
import type { OrgsWorld } from './orgs/orgs'
import type { PatientsWorld } from './patients/patients'
import type { PeopleWorld } from './account/people'
import type { TeamsWorld } from './teams/teams'

/** What the world needs of whatever carries it: the pages that are connected, and the time. */
export interface Surroundings {
  /** Sends a push to every page of these people; uids may repeat. */
  push<E extends PushName>(to: Iterable<string>, event: E, data: Pushes[E]): void
  /** Ends these sessions: their pages are told, their sockets closed. */
  endSessions(tokens: string[]): void
  /** Epoch milliseconds. Tests may begin on another day, so never ask the machine. */
  now(): number
  /** Each region has servers, accounts and teams of its own. */
  region?: 'AU' | 'US'
  /** How many ids are left out before the next one. */
  skippedIds?(): number
  /** Shows a line to whoever started the server, for example a link that would come by e-mail. */
  tell(line: string): void
}

/**
 * The small hospital that the stand-in server keeps in memory. Each subject has a
 * file of its own with its part of the world, its beginning and its answers.
 */
export interface World
  extends
    Surroundings,
    AccountsWorld,
    PeopleWorld,
    MediaWorld,
    LookupsWorld,
    MessagesWorld,
    PatientsWorld,
    OrgsWorld,
    IntegrationsWorld,
    TeamsWorld,
    CasesWorld,
    CallsWorld,
    FilesWorld,
    GuestsWorld,
    AdminWorld {
  /**
   * The moment at which something happened in the past two weeks: `at(0, '8:24')`
   * is this morning. Before 8:30 AM the story's last day is yesterday, so that
   * nothing lies ahead.
   */
  at(daysAgo: number, time: string): number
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
