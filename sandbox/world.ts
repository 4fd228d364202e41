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

/** What the data needs from the server that holds it: connected pages and a clock. */
export interface Surroundings {
  /** Sends a push to every page of these users. Uids may repeat. */
  push<E extends PushName>(to: Iterable<string>, event: E, data: Pushes[E]): void
  /** Ends these sessions: informs their pages and closes their sockets. */
  endSessions(tokens: string[]): void
  /**
   * Gives the time (epoch ms). Use it instead of the system clock, because tests may start on another day.
   */
  now(): number
  /** The default is "AU". Each region has its own server, accounts and teams. */
  region?: 'AU' | 'US'
  /** Gives how many ids to skip before the next one. */
  skippedIds?(): number
  /** Prints a line to the server's terminal, for example a link that would come by e-mail. */
  tell(line: string): void
}

/**
 * The data that the stand-in server keeps in memory. Each subject has a file of its own with its part of the
 * data, the seed and the handlers.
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
   * Gives a time in the past two weeks: `at(0, '8:24')` is this morning. Before 8:30 AM, day 0 is yesterday,
   * so that no time is in the future.
   */
  at(daysAgo: number, time: string): number
}

/** The user who sent a request. */
export interface Asker {
  uid: string
  token: string
}

/** Handlers for every request of a subject. A missing one is a type error. */
export type Handlers<R> = {
  [N in keyof R & RequestName]: (
    data: Requests[N]['data'],
    me: Asker,
  ) => Requests[N]['reply'] | Promise<Requests[N]['reply']>
}
