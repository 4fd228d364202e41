import type { Requests } from '../src/core/protocol'
import { adminHandlers } from './admin/admin'
import { callsHandlers } from './calls/calls'
import { casesHandlers } from './cases/cases'
import { filesHandlers } from './files/files'
import { guestsHandlers } from './guest/guests'
import { integrationsHandlers } from './account/integrations'
import { lookupHandlers } from './account/lookups'
import { messagesHandlers } from './messages/messages'
import { orgsHandlers } from './orgs/orgs'
import { patientsHandlers } from './patients/patients'
import { peopleHandlers } from './account/people'
import { sessionHandlers } from './account/session'
import { teamsHandlers } from './teams/teams'
import { unreadsHandlers } from './unreads'
import type { Handlers, World } from './world'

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
