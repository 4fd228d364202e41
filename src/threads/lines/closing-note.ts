import type { ThreadMessage } from '@/core/records/messages'
import type { Root } from '@/core/root'

const noteTypes = ['CASE_CLOSING_NOTE', 'CASE_CREATOR_CLOSING_NOTE']

/** Closing notes are for the people who work on a case. Patients and guests read those that they wrote. */
export function hidesNote(root: Root, { user_uid, body }: Partial<Pick<ThreadMessage, 'user_uid' | 'body'>>) {
  const { user_uid: me, is_patient, is_guest } = root.userObj
  return (!!is_patient || !!is_guest) && user_uid !== me && noteTypes.includes(body?.type ?? '')
}

/** Message text. */
export const hiddenNoteText = (user_uid?: string | null) =>
  `${user_uid ? `{user_uid:${user_uid}}` : 'Somebody'} left a closing note for the team.`
