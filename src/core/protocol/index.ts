import type { AdminPushes, AdminRequests } from './admin'
import type { CallPushes, CallRequests } from './calls'
import type { CasePushes, CaseRequests } from './cases'
import type { FilePushes, FileRequests } from './files'
import type { GuestRequests } from './guests'
import type { IntegrationRequests } from './integrations'
import type { LookupRequests } from './lookups'
import type { MessagePushes, MessageRequests } from './messages'
import type { OrgPushes, OrgRequests } from './orgs'
import type { PatientPushes, PatientRequests } from './patients'
import type { PeoplePushes, PeopleRequests } from './people'
import type { SessionPushes, SessionRequests } from './session'
import type { TeamPushes, TeamRequests } from './teams'
import type { UnreadPushes, UnreadRequests } from './unreads'

/** Every request of the client. The types of calls and of the stand-in server's handlers come from it. */
export interface Requests
  extends
    SessionRequests,
    PeopleRequests,
    UnreadRequests,
    MessageRequests,
    PatientRequests,
    OrgRequests,
    IntegrationRequests,
    TeamRequests,
    CaseRequests,
    CallRequests,
    FileRequests,
    GuestRequests,
    AdminRequests,
    LookupRequests {}

/** Every push of the server that the client handles, by name. */
export interface Pushes
  extends
    SessionPushes,
    PeoplePushes,
    UnreadPushes,
    MessagePushes,
    PatientPushes,
    OrgPushes,
    TeamPushes,
    CasePushes,
    CallPushes,
    FilePushes,
    AdminPushes {}

export type RequestName = keyof Requests
export type PushName = keyof Pushes
export type DataOf<N extends RequestName> = Requests[N]['data']
export type ReplyOf<N extends RequestName> = Requests[N]['reply']

/** What follows the name in a call: nothing, the data, or the data and "no reply". */
export type RequestArguments<N extends RequestName> =
  DataOf<N> extends void ? [data?: undefined, noReply?: boolean] : [data: DataOf<N>, noReply?: boolean]

/** One method for each push, named after it. */
export type PushHandlers<P> = { [N in keyof P & string as `on-${N}`]: (data: P[N]) => void }

export type { Envelope } from './envelope'
