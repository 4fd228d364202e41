import type { ThreadMessage } from './messages'
import { kindOf } from './messages'
import type { OwnUser } from './own-user'

/** Tells what somebody may read. */
export type NoteReader = Pick<OwnUser, 'user_uid' | 'is_guest' | 'is_patient'>

/** Patients read no closing note but their own, and guests none of the team's. */
export function hidesNote(
  { user_uid: me, is_guest, is_patient }: NoteReader,
  { user_uid, body = {} }: Partial<Pick<ThreadMessage, 'user_uid' | 'body'>>,
): boolean {
  const kind = kindOf(body)
  if (!kind?.isClosingNote || user_uid === me) return false
  return !!is_patient || (!!is_guest && !kind.forGuests)
}

/** Message text. */
export const hiddenNoteText = (user_uid?: string | null) =>
  `${user_uid ? `{user_uid:${user_uid}}` : 'Somebody'} left a closing note for the team.`
