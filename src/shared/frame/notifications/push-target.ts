import type { NotificationSubject } from '@/core/protocol/unreads'

/**
 * The paths that a notification opens. The service worker imports this file, so nothing here may need a page.
 */
export interface PushTarget {
  targetUrl?: string
  /** Path in the guest app. */
  guestTargetUrl?: string
}

function threadUrl(subject: NotificationSubject): string {
  const { group_uid, team_uid, case_id, individual_uid } = subject
  if (subject.isTeamCase && !individual_uid) return `/teams/${team_uid}/case/${case_id}`
  if (!team_uid || !case_id) return `/messages/${group_uid}`
  const wasSentToMe = individual_uid && subject.send_from_team !== team_uid
  return wasSentToMe ? `/cases/team/${team_uid}/${case_id}/` : `/cases/${group_uid}`
}

/** Gives the paths that a notification opens. With `toBottom`, the thread scrolls to its newest message. */
export function getPushTargetUrl(subject: NotificationSubject, toBottom = false): PushTarget {
  const { type, group_uid, team_uid, case_id, patient_uid, individual_uid, postObj } = subject
  const end = toBottom ? '#force-scroll-to-bottom' : ''
  switch (type) {
    case 'chat-message':
      return {
        targetUrl: threadUrl(subject) + end,
        guestTargetUrl: subject.is_guest_link ? `/chat/${subject.original_team_uid}/${group_uid}` : undefined,
      }
    case 'team-message':
      return {
        targetUrl:
          (individual_uid && case_id ? `/cases/team/${team_uid}/${case_id}/` : `/teams/${team_uid}/chat`) +
          end,
      }
    case 'patient-update':
      return { targetUrl: `/patients/${patient_uid}` }
    case 'new-org-post':
      return { targetUrl: `/orgs/${postObj?.org_uid}?announcement=${postObj?.post_id}` }
    case 'case-actionable':
      return { targetUrl: `/teams/${team_uid}/case/${case_id}${end}` }
    case 'case-actionable:ASK_IDENTIFIERS':
      return { targetUrl: `/cases/${group_uid}${end}`, guestTargetUrl: `/chat/${team_uid}/${group_uid}` }
    default:
      return {}
  }
}
