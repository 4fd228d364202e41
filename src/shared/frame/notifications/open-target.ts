import type { Root } from '@/core/root'
import type { PushTarget } from './push-target'

/** Opens what a notification is about. */
export function openTarget({ config, $router }: Root, { targetUrl, guestTargetUrl }: PushTarget): void {
  const path = config.isGuestApp ? guestTargetUrl : targetUrl
  if (path) void $router.push(path)
  // The guest app has no screen for this target, so the main app opens.
  else if (targetUrl) window.location.assign(targetUrl)
}
