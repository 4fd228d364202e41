import type { Envelope, ReplyOf } from '@/core/protocol'
import type { ChatGroupCursor, ChatGroupsQuery } from '@/core/protocol/messages'
import type { Root } from '@/core/root'
import type { CaseThread } from '@/core/store/chat-lists'

const ownCases: ChatGroupsQuery = { filters: { state: ['OPEN', 'CLOSED'], createdByUser: true } }

/**
 * Asks the server for the cases that the user has created after `since` and that a team still has, oldest
 * first.
 */
export async function ownCasesSince(
  root: Root,
  since: number,
  olderThan?: Partial<ChatGroupCursor>,
): Promise<Envelope<CaseThread[]>> {
  const query = { filters: { ...ownCases.filters, olderThan } }
  const { error, hasMore, lastLoaded } = await root.getMyCaseGroups(query, { forceFetch: true })
  if (error) return { error }
  // Threads with the newest messages come first.
  if (hasMore && lastLoaded.last_message_timestamp! > since) return ownCasesSince(root, since, lastLoaded)
  const made = root.caseThreads.filter(({ date_created, cases }) => date_created > since && cases.length)
  return { data: made.sort((a, b) => a.date_created - b.date_created) }
}

/** Gives the reply that was lost when the case was created. */
export const answerFor = ({ group_uid, cases }: CaseThread): ReplyOf<'team-create-case'> => {
  const { team_uid, case_id } = cases[0]!
  return { data: [{ group_uid, team_uid: team_uid!, case_id: case_id! }], message: 'The case has been sent' }
}
