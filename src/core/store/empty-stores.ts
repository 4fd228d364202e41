import type { Root } from '../root'
import { emptyUnreads } from './unreads'

/** Forgets everything that belongs to the person who was signed in. */
export function emptyStores(root: Root): void {
  const empty: Partial<Root> = {
    myContactsStore: [],
    myTeamContactsStore: [],
    myContactGroupsStore: [],
    knownUserStore: [],
    suggestedContactsStore: [],

    myIntegrationsStore: [],

    chatThreadGroupsStore: [],
    chatThreadMessageStore: {},
    searchChatThreadMessageStore: {},
    groupMessagesSynced: {},
    groupsLoadStates: {},

    knownOrgStore: [],
    patientOrgStore: [],
    orgPatientStore: [],

    myPatientsTags: [],
    myPatientSkelStore: [],
    patientObjStore: [],
    patientsLoadStates: {},

    knownTeamsStore: [],
    teamThreadMessageStore: {},
    searchTeamThreadMessageStore: {},
    teamMessagesSynced: {},
    teamLabels: [],

    casesStore: [],
    casesLoadStates: {},

    userSettingsStore: {},

    bucketObjStore: [],
    filesObjStore: [],

    unreads: emptyUnreads(),
    pushRegistrationTimeout: 100,
    callObjStore: [],
    wsComplete: [],
  }
  Object.assign(root, empty)

  // Only the main app has the staff console.
  if ('adminSearchResults' in root)
    Object.assign(root, {
      adminSearchResults: [],
      adminSearchPayload: null,
      adminHelpAccount: null,
      adminBulkIntegrations: [],
    })
}
