import type { ChatGroupsQuery } from '@/core/protocol/messages'
import type { MainRoot } from '@/core/root'

export const archiveQuery: ChatGroupsQuery = { filters: { archived: true } }

/** Whether the user has no conversations. Known only after the archived ones have been requested, too. */
export const isNewUser = ({ onboardingStatusMessages, groupsLoadStates }: MainRoot): boolean =>
  onboardingStatusMessages.isReady &&
  !onboardingStatusMessages.isDone &&
  Object.values(groupsLoadStates).some(({ params }) => (params as ChatGroupsQuery).filters?.archived)
