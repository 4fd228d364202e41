/*
 * Fills the screen with sample toasts: first one that closes them all, then each kind with
 * different buttons, a call and broadcasts of each level. The sample buttons do nothing but close
 * their own toast.
 */
import type { Root } from '@/core/root'
import { wait } from '@/core/wait'
import type { ToastAction } from '@/shared/frame/notifications/toaster'

/**
 * Without a text the button has just its look, as the two call buttons below do; those get a
 * `label` instead.
 */
const closes = (text?: string, look?: string): ToastAction => ({
  text,
  class: look,
  onClick: (_event, toast) => toast.goAway(0),
})
const view = closes('View')
const choice = [closes('subtle', 'subtle-action'), closes('default')]
const levels = ['NORMAL', 'HIGH', 'URGENT']
const sticky = { duration: null }

/** Shows every kind of toast at once, for comparison. */
export async function toasterDemo({ $toaster, myOrgs }: Root): Promise<void> {
  // Clears what an earlier run has left, so that the samples do not pile up.
  $toaster.customClear(true)
  $toaster.show('<b>Toaster Demo</b>', {
    ...sticky,
    className: 'grayscale simple-actions',
    action: { text: 'Close All', onClick: () => $toaster.customClear(true) },
  })
  for (const kind of ['show', 'success', 'warn', 'error', 'info'] as const) {
    const text = `<code>${kind}</code> message`
    // No button, one button and two buttons; with the toast after it, five kinds give twenty
    // toasts.
    for (const action of [[], view, choice]) $toaster[kind](text, { ...sticky, action })
    $toaster[kind](`${text} .simple-actions`, { ...sticky, className: 'simple-actions', action: choice })
  }
  $toaster.show('<b>Call</b><p>(fake) call</p>', {
    ...sticky,
    className: 'call-toast',
    action: [
      { ...closes(undefined, 'icon-call-hangup fill'), label: 'Decline' },
      { ...closes(undefined, 'icon-call-phone'), label: 'Answer' },
    ],
  })
  for (const level of levels)
    for (const action of [view, choice, []])
      $toaster.broadcast(
        `<b>${level} Broadcast</b><p>Broadcast message goes here</p>`,
        { level },
        { ...sticky, action },
      )

  // The first organisation that is approved and neither deleted nor left by removal. Without one,
  // the loop shows a hint three times instead.
  const org = myOrgs.find((one) => !one.deleted && one.approved && one.level !== 'REMOVED')
  for (const level of levels) {
    if (org)
      $toaster.broadcast(
        `<b>${level} Broadcast</b><p>will include a valid avatar if uid provided: user_uid</p>`,
        { level, org_uid: org.org_uid },
        { ...sticky, action: view },
      )
    else
      $toaster.broadcast(
        'No org detected - join an org to see org broadcast example',
        {},
        { ...sticky, action: [] },
      )
    // Spreads these broadcasts over time; the wait also follows the last one, so the promise
    // resolves a second after it.
    await wait(1000)
  }
}
