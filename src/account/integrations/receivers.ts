import type { IntegrationForm } from '@/core/protocol/integrations'
import type { KnownTeam } from '@/core/records/teams'

/** Who gets the patients of an integration. */
export type Receivers = Pick<IntegrationForm, 'team_uids' | 'org_uid' | 'include_user_teams'>

/** Only a team that says so is left out: of one that has not been loaded yet nothing is known. */
export const takesPatients = ({ include_in_integrations }: Pick<KnownTeam, 'include_in_integrations'>) =>
  include_in_integrations !== false
