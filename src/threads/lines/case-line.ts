import type { CaseRecord } from '@/core/records/cases'
import type { DisplayLine } from './display-line'

/** Gives the card with which the thread of a case begins. Guests cannot open the case from there. */
export function caseLine(one: CaseRecord, isGuestCase?: boolean): DisplayLine {
  const { case_key, group_uid, user_uid, date_created } = one
  const timestamp = date_created ?? 0
  const body = { msg_id: 0, timestamp, case_key, type: 'INIT_CASE' }
  return { type: 'thread-line-case', msg_id: 0, group_uid, user_uid, timestamp, isGuestCase, body }
}
