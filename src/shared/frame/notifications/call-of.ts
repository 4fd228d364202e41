import type { NotificationPayload } from '@/core/protocol/unreads'

/** The call that a notification invites to. */
export const callOf = ({ data }: NotificationPayload) =>
  (data.body as { callObj?: { callUid: string } } | undefined)?.callObj?.callUid
