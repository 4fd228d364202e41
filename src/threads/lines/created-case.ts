import type { MessageBody } from '@/core/records/messages'

/** Whichever way a message names its case. */
export const caseKeyOf = ({ case_key, case: record }: MessageBody): string =>
  case_key ?? `${record?.team_uid}:${record?.case_id}`

/** Message text. */
export const createdText = (user_uid: string | null, case_key: string): string =>
  `{user_uid:${user_uid}} Created Case {case_key:${case_key}}`
