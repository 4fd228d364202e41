import type { IntegrationForm } from '@/core/protocol/integrations'
import type { KnownTeam } from '@/core/records/teams'

/** The teams and the organisation that receive the patients of an integration. */
export type Receivers = Pick<IntegrationForm, 'team_uids' | 'org_uid' | 'include_user_teams'>

/** Whether the team takes patients; true for teams that are not loaded yet. */
export const takesPatients = ({ include_in_integrations }: Pick<KnownTeam, 'include_in_integrations'>) =>
  include_in_integrations !== false
