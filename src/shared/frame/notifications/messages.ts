import type { NotificationPayload, NotificationSubject } from '@/core/protocol/unreads'
import { stayAt, userAt } from '@/core/per-root'
import type { CaseRecord } from '@/core/records/cases'
import type { Root } from '@/core/root'
import { beginningOf, notificationText, processHtmlTags } from '@/core/text'
import { getPushTargetUrl } from './push-target'
import type { BroadcastSettings, ToastAction } from './toaster'
import { callOf } from './call-of'
import { toastCall } from './call-toast'
import { openTarget } from './open-target'
import { isThreadShown } from './shown-threads'
import { playMessageSound } from './sounds'

/**
 * Shows pushes of the server, while the client is open, as a toast with its sound or as a system
 * notification.
 */

const soundingTypes = ['chat-message', 'team-message', 'case-actionable', 'patient-update']
const thumbsUp = '{emoji:thumbs-up}'
const longestText = 80

/** Notifications about guest cases are for the guest app, all others for the main app. */
const isForHere = ({ config }: Root, { exclude, data }: NotificationPayload) =>
  !exclude && !!data.is_guest_link === !!config.isGuestApp

/** Whether the user is looking at the subject of the notification. Threads report this themselves. */
async function isInView({ $route: { name, params } }: Root, { data }: NotificationPayload): Promise<boolean> {
  const { type, group_uid, team_uid, patient_uid, postObj } = data
  if (type === 'chat-message') return !!group_uid && isThreadShown(group_uid)
  if (type === 'team-message') return !!team_uid && isThreadShown(team_uid)
  if (!document.hasFocus()) return false
  const isTeam = params.team_uid === team_uid
  switch (type) {
    case 'patient-update':
      return params.patient_uid === patient_uid
    case 'new-org-post':
      return name === 'Org-Feed' && params.org_uid === postObj?.org_uid
    case 'case-actionable:ASK_IDENTIFIERS':
      return isTeam && params.group_uid === group_uid
    default:
      return false
  }
}

function shortened(text: string): string {
  const whole = notificationText(text)
  return processHtmlTags(whole.length > longestText ? `${beginningOf(whole, longestText)}...` : whole)
}

const isSilent = ({ config }: Root, { silent, data }: NotificationPayload) =>
  config.buildInfo.appType === 'app' || !!silent || !soundingTypes.includes(data.type ?? '')

const actionsFor = (root: Root, subject: NotificationSubject): ToastAction[] => [
  {
    text: 'view',
    onClick(_event, toast) {
      openTarget(root, getPushTargetUrl(subject))
      toast.goAway(0)
    },
  },
  root.$toaster.CLOSE_ACTION,
]

export async function toastNotify(root: Root, payload: NotificationPayload): Promise<void> {
  const callUid = callOf(payload)
  if (!isForHere(root, payload) || (!callUid && (await isInView(root, payload)))) return
  const { title, body = '', data } = payload
  const { $toaster, config } = root
  const text = body === thumbsUp ? '<i class="icon-thumbs-up-circle"></i>' : shortened(body)
  const markup = `<b>${processHtmlTags(title)}</b><p>${text}</p>`
  if (callUid) return toastCall(root, markup, callUid)

  const options = { duration: $toaster.SLOW_SPEED, action: actionsFor(root, data) }
  const broadcast = data.broadcast as BroadcastSettings | undefined
  if (broadcast) $toaster.broadcast(markup, { ...broadcast, avatarHost: config.apiHost }, options)
  else $toaster.show(markup, options)
  if (!isSilent(root, payload)) playMessageSound(root)
}

/**
 * Tells the user that a colleague has claimed their case, or that it is theirs again, if it is not in view.
 */
export async function toastCaseOwner(root: Root, record: CaseRecord): Promise<void> {
  const { case_key, group_uid, team_uid, case_id, individual_uid, subject, claimed_by } = record
  const isHere = stayAt(root)
  if ((group_uid && (await isThreadShown(group_uid))) || !claimed_by) return
  await root.getKnownUsers(claimed_by)
  if (!isHere()) return
  const name = processHtmlTags(root.knownUser(claimed_by).fullName || 'Somebody else')
  const isBack = claimed_by === root.userObj.user_uid
  const news = isBack ? 'This case has been reopened and is yours again.' : `${name} has claimed your case.`
  const key = `owner:${case_key}`
  // Closes the previous notice about this case, which is no longer true.
  root.$toaster.close(key)
  root.$toaster.show(`<b>${processHtmlTags(subject ?? '')}</b><p>${news}</p>`, {
    key,
    className: 'warn',
    duration: null,
    keepAlive: true,
    action: actionsFor(root, {
      type: 'chat-message',
      isTeamCase: true,
      team_uid: team_uid!,
      case_id: case_id!,
      individual_uid: individual_uid ?? undefined,
    }),
  })
}

async function hasPushSubscription(): Promise<boolean> {
  const registration = await navigator.serviceWorker?.getRegistration()
  return !!(await registration?.pushManager?.getSubscription())
}

/** Notifications of this page that the system still shows. */
const shown = new Set<Notification>()

export function closeNotifications(): void {
  for (const notification of shown) notification.close()
  shown.clear()
}

/** Shows a system notification while the page is in the background and has no push subscription. */
export async function pushNotify(root: Root, payload: NotificationPayload): Promise<void> {
  if (!isForHere(root, payload) || document.hasFocus()) return
  const user = userAt(root)
  if (globalThis.Notification?.permission !== 'granted' || (await hasPushSubscription())) return
  if (!callOf(payload) && (await isInView(root, payload))) return
  if (user !== userAt(root)) return
  const notification = new Notification(payload.title, {
    body: notificationText(payload.body),
    icon: '/icons/notification-icon.png',
    badge: '/icons/notification-badge.png',
    // Every tab creates this notification; because of the tag, the system shows it once.
    tag: JSON.stringify(payload),
  })
  shown.add(notification)
  notification.addEventListener('close', () => shown.delete(notification))
  notification.addEventListener(
    'show',
    () => !callOf(payload) && !isSilent(root, payload) && playMessageSound(root),
  )
  notification.addEventListener('click', () => {
    openTarget(root, getPushTargetUrl(payload.data))
    window.focus()
    notification.close()
  })
}
