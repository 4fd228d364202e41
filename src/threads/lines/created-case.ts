import type { MessageBody } from '@/core/records/messages'

/** Gives the key of a message's case, from either of the two fields that may name it. */
export const caseKeyOf = ({ case_key, case: record }: MessageBody): string =>
  case_key ?? `${record?.team_uid}:${record?.case_id}`

/** Gives the log text about a new case. */
export const createdText = (user_uid: string | null, case_key: string): string =>
  `{user_uid:${user_uid}} Created Case {case_key:${case_key}}`
