import type { ChatGroupsQuery } from '@/core/protocol/messages'
import type { MainRoot } from '@/core/root'

export const closedQuery: ChatGroupsQuery = { filters: { state: ['CLOSED'], createdByUser: true } }

/** Has not sent a case yet. Nobody is greeted as new before the closed ones have been looked at, too. */
export const isNewSender = ({ onboardingStatusCases, groupsLoadStates }: MainRoot): boolean =>
  onboardingStatusCases.isReady &&
  !onboardingStatusCases.isDone &&
  Object.values(groupsLoadStates).some(({ params }) =>
    (params as ChatGroupsQuery).filters?.state?.includes('CLOSED'),
  )

/** Has neither sent nor received one. */
export const isNewToCases = (root: MainRoot): boolean =>
  isNewSender(root) && !root.myClaimedAndIncomingCases.length
