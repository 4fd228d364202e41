import type { ThreadMessage } from './messages'
import { kindOf } from './messages'
import type { OwnUser } from './own-user'

/** The fields of a user that decide which notes they may read. */
export type NoteReader = Pick<OwnUser, 'user_uid' | 'is_guest' | 'is_patient'>

/** Whether a closing note is hidden: patients see only their own, and guests see none of the team's. */
export function hidesNote(
  { user_uid: me, is_guest, is_patient }: NoteReader,
  { user_uid, body = {} }: Partial<Pick<ThreadMessage, 'user_uid' | 'body'>>,
): boolean {
  const kind = kindOf(body)
  if (!kind?.isClosingNote || user_uid === me) return false
  return !!is_patient || (!!is_guest && !kind.forGuests)
}

/** Gives the message text that replaces a hidden note. */
export const hiddenNoteText = (user_uid?: string | null) =>
  `${user_uid ? `{user_uid:${user_uid}}` : 'Somebody'} left a closing note for the team.`
