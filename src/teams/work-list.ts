import type { KnownTeam } from '@/core/records/teams'

/** Whether the user works on the team's cases in a table. Those who do not take part see the team's card. */
export const hasWorkList = ({ powerlist_enabled, myLevel }: KnownTeam): boolean =>
  powerlist_enabled === true && ['ADMIN', 'MEMBER'].includes(myLevel ?? '')
