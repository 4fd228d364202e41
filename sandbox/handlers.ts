import type { Requests } from '../src/core/protocol'
import { adminHandlers } from './admin'
import { callsHandlers } from './calls'
import { casesHandlers } from './cases'
import { filesHandlers } from './files'
import { guestsHandlers } from './guests'
import { integrationsHandlers } from './integrations'
import { lookupHandlers } from './lookups'
import { messagesHandlers } from './messages'
import { orgsHandlers } from './orgs'
import { patientsHandlers } from './patients'
import { peopleHandlers } from './people'
import { sessionHandlers } from './session'
import { teamsHandlers } from './teams'
import { unreadsHandlers } from './unreads'
import type { Handlers, World } from './world'

/** An answer for every request of the client. */
export const allHandlers = (world: World): Handlers<Requests> => ({
  ...sessionHandlers(world),
  ...peopleHandlers(world),
  ...unreadsHandlers(world),
  ...lookupHandlers(world),
  ...messagesHandlers(world),
  ...patientsHandlers(world),
  ...orgsHandlers(world),
  ...integrationsHandlers(world),
  ...teamsHandlers(world),
  ...casesHandlers(world),
  ...callsHandlers(world),
  ...filesHandlers(world),
  ...guestsHandlers(world),
  ...adminHandlers(world),
})
