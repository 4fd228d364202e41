import type { Notice, Request } from './envelope'

/** The unread items of one user, as the server counts them. */
export interface Unreads {
  /** Conversations, by group uid. */
  groups: Record<'all' | 'single' | 'multi', string[]>
  /** Group uids, but case keys in `incomingMyCases`. `all` are the cases that the user sent. */
  cases: Record<
    'all' | 'claimed' | 'unclaimed' | 'guest' | 'incoming' | 'incomingMyCases' | 'incomingSendToMe',
    string[]
  >
  /** Case keys. */
  teamCases: Record<'all' | 'claimed' | 'to_action', string[]>
  /** Teams with unread chat. */
  teams: string[]
  patients: Record<
    'unread' | 'total' | 'sharedPatients' | 'incoming' | 'myPatients' | 'handovers' | 'referrals',
    string[]
  >
}

/** How the server reaches a device: by the browser's web push, or by the phone's own push service. */
export type PushTargetDevice = { push_subscription: PushSubscriptionJSON } | { push_registration_id: string }

export interface UnreadRequests {
  /** Answered by an "update-unreads" push. */
  'user-unreads': Request
  'push-register': Notice<PushTargetDevice & { token: string; device: object }>
  'push-notifications-clear': Notice<{ token: string }>
}

/** What a notification says and what it opens. */
export interface NotificationPayload {
  title: string
  body: string
  silent?: boolean
  exclude?: unknown
  data: NotificationSubject
}

/** What a notification is about. */
export interface NotificationSubject {
  type?: string
  group_uid?: string
  team_uid?: string
  case_id?: number
  patient_uid?: string
  /** The message belongs to the case thread of a team. */
  isTeamCase?: boolean
  /** Set for cases of a person's individual team. */
  individual_uid?: string | null
  send_from_team?: string | null
  /** The message belongs to a guest's case, of this team. */
  is_guest_link?: boolean
  original_team_uid?: string
  postObj?: { org_uid: string; post_id: string | number }
  [other: string]: unknown
}

export interface UnreadPushes {
  /** Sections may be missing. A plain list for the team cases is their `all`. */
  'update-unreads': Partial<Omit<Unreads, 'teamCases'>> & { teamCases?: Unreads['teamCases'] | string[] }
  'direct-notify': NotificationPayload
  'push-notify': NotificationPayload
  'reregister-push-service': unknown
}
