import type { PatientsQuery } from '@/core/protocol/patients'
import type { MainRoot } from '@/core/root'

export const archiveQuery: PatientsQuery = { filters: { archived: true } }

/** Has no patient yet. Nobody is greeted as new before the archive has been looked at, too. */
export const isNewToPatients = ({ onboardingStatusPatients, patientsLoadStates }: MainRoot): boolean =>
  onboardingStatusPatients.isReady &&
  !onboardingStatusPatients.isDone &&
  Object.values(patientsLoadStates).some(
    ({ params }) => 'filters' in params && !!(params as { filters: { archived?: boolean } }).filters.archived,
  )
