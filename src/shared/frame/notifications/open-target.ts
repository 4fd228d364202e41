import type { Root } from '@/core/root'
import type { PushTarget } from './push-target'

/** Opens what a notification is about. */
export function openTarget({ config, $router }: Root, { targetUrl, guestTargetUrl }: PushTarget): void {
  const path = config.isGuestApp ? guestTargetUrl : targetUrl
  if (path) void $router.push(path)
  // Guests have no screen for it: that is the main app's.
  else if (targetUrl) window.location.assign(targetUrl)
}
