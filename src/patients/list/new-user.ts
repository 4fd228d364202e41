import type { PatientsQuery } from '@/core/protocol/patients'
import type { MainRoot } from '@/core/root'

export const archiveQuery: PatientsQuery = { filters: { archived: true } }

/** Whether the user has no patients. False until the archive has been loaded, too. */
export const isNewToPatients = ({ onboardingStatusPatients, patientsLoadStates }: MainRoot): boolean =>
  onboardingStatusPatients.isReady &&
  !onboardingStatusPatients.isDone &&
  Object.values(patientsLoadStates).some(
    ({ params }) => 'filters' in params && !!(params as { filters: { archived?: boolean } }).filters.archived,
  )
