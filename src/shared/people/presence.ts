import type { KnownUser, PresenceType } from '@/core/records/people'
import type { Root } from '@/core/root'
import { isAhead } from '../controls/minute-clock'

export interface Presence {
  type: PresenceType
  text: string
  /** Notifications are paused. */
  isSnoozed: boolean
}

function isSnoozed(root: Root, user: KnownUser): boolean {
  const isMe = !!user.user_uid && user.user_uid === root.userObj.user_uid
  const until = (isMe ? root.userSettings : user).pause_notifications_timestamp ?? 0
  return isAhead(until)
}

/** Gives the online status of a user, as their picture and profile show it. */
export function presenceOf(root: Root, user: KnownUser): Presence {
  const { online, online_status, deactivated } = user
  const snoozed = isSnoozed(root, user)
  const presence = (type: PresenceType, text: string) => ({ type, text, isSnoozed: snoozed })

  if (root.config.isGuestApp && (snoozed || deactivated)) return presence('OFFLINE', 'Offline')
  if (deactivated) return presence('DEACTIVATED', 'Deactivated')
  if (!online) return presence('OFFLINE', 'Offline')
  if (root.config.isGuestApp) return presence('AVAILABLE', 'Online')

  const text = online_status?.text ?? 'Online'
  const snoozedText = text && text !== 'Online' ? `${text}, notifications snoozed` : 'notifications snoozed'
  return presence(online_status?.type || 'AVAILABLE', snoozed ? snoozedText : text)
}
