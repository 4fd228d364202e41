import type { ChatGroupsQuery } from '@/core/protocol/messages'
import type { MainRoot } from '@/core/root'

export const archiveQuery: ChatGroupsQuery = { filters: { archived: true } }

/** Has no conversation yet. Nobody is greeted as new before the archive has been looked at, too. */
export const isNewUser = ({ onboardingStatusMessages, groupsLoadStates }: MainRoot): boolean =>
  onboardingStatusMessages.isReady &&
  !onboardingStatusMessages.isDone &&
  Object.values(groupsLoadStates).some(({ params }) => (params as ChatGroupsQuery).filters?.archived)
