import { guestAliasesByEnv, guestEnvByHostStr, isGuestLocationStr } from '@/core/guest-hosts'
import { inOrder, write } from './client-state'
import { answerWithGuestPage, forgetGuestPage, guestPageRequest } from './guest-page'
import type { PushMessage } from './notifications'
import { changeUser, openNotification, resetPushes, setUnreads, showPush } from './notifications'

/** Handles web push, the number on the app's icon and new releases for the browser build. */
const worker = self as unknown as ServiceWorkerGlobalScope

/** Handles the messages of the pages, by type. */
const messages: Record<string, (value: never, sender: Client) => Promise<void>> = {
  REGISTER_PREFERRED_CLIENT: (_, { id }) => inOrder(() => write('preferredClientId', id)),
  UNREGISTER_PREFERRED_CLIENT: () => inOrder(() => write('preferredClientId', null)),
  REGISTER_CURRENT_USER: (uid?: string) => changeUser(worker, uid ?? null),
  RESET_UNREAD_PUSHS: resetPushes,
  SET_UNREAD_NOTIFICATIONS: setUnreads,
  SKIP_WAITING: () => worker.skipWaiting(),
  TELL_RELEASE: async (page: MessagePort) => page.postMessage(__BUILD_TIME__),
}

worker.addEventListener('activate', (event) => {
  // Also controls pages that were opened before, because a new release waits only for such pages.
  event.waitUntil(Promise.all([forgetGuestPage(), worker.clients.claim()]))
})
worker.addEventListener('message', (event) => {
  const { msgType, value } = (event.data ?? {}) as { msgType?: string; value?: never }
  const handle = msgType ? messages[msgType] : undefined
  if (handle) event.waitUntil(handle(value as never, event.source as Client))
})
worker.addEventListener('push', (event) => {
  event.waitUntil(showPush(worker, event.data!.json() as PushMessage))
})
worker.addEventListener('notificationclick', (event) => {
  event.waitUntil(openNotification(worker, event.notification))
})
worker.addEventListener('pushsubscriptionchange', (event) => console.warn('SUBSCRIPTION CHANGE', event))

// Registered only on guest hosts, so that requests elsewhere need not wait for the worker to wake up.
const { host } = worker.location
if (isGuestLocationStr(host, guestAliasesByEnv(guestEnvByHostStr(host))))
  worker.addEventListener('fetch', (event) => {
    const page = guestPageRequest(event.request)
    if (page && new URL(page.url).host === host) event.respondWith(answerWithGuestPage(page))
  })
