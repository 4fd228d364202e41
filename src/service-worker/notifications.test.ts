/*
 * Tests the worker's notifications with the database, the icon's badge, the worker and its windows
 * all replaced by fakes that record what happens. The stored state passes through the real `read`
 * and `write`, so the tests also cover the queue that keeps tasks in order. That state is not
 * reset between tests: each one writes the user it needs, and the first press of a notification
 * relies on no preferred window having been stored before.
 */
import { expect, test, vi } from 'vitest'
import { write } from './client-state'
import { changeUser, openNotification, resetPushes, setUnreads, showPush } from './notifications'

const stored = new Map<unknown, unknown>()
// Vitest moves this call above the imports, so `stored` may be used just inside the functions,
// which run later.
vi.mock('idb-keyval', () => ({
  createStore: () => undefined,
  get: async (key: unknown) => stored.get(key),
  set: async (key: unknown, value: unknown) => void stored.set(key, value),
}))

const badges: unknown[] = []
Object.assign(navigator, {
  // A call without a count is recorded as `mark`, to tell it from a number.
  setAppBadge: async (count?: number) => void badges.push(count ?? 'mark'),
  clearAppBadge: async () => void badges.push('none'),
})

const push = (receiver_user_uid: string, body = 'SpO2 &lt;88 %') => ({
  receiver_user_uid,
  title: 'Leila Rahimi',
  body,
  data: { type: 'chat-message', group_uid: 'g1' },
})

test('shows notifications for the signed-in user only, and counts them on the icon', async () => {
  const shown: unknown[] = []
  const showNotification = async (_: string, { body }: NotificationOptions) => void shown.push(body)
  const worker = { registration: { showNotification } } as unknown as ServiceWorkerGlobalScope

  // No user is stored yet, so this push is dropped and not counted.
  await showPush(worker, push('amelia'))
  await write('currentUserUid', 'amelia')
  // Sent together on purpose: if the tasks overlapped, both pushes for `amelia` could read the
  // count 0 and set the badge to 1 twice.
  await Promise.all([
    showPush(worker, push('amelia')),
    showPush(worker, push('tom')),
    showPush(worker, push('amelia', '{emoji:thumbs-up}')),
  ])
  expect(shown).toEqual(['SpO2 <88 %', '👍🏼'])

  // The count of notifications takes precedence over the mark for unread items.
  await setUnreads(5)
  // The 5 was stored without touching the icon, which still showed 2. The reset now finds it and
  // sets the mark.
  await resetPushes()
  await setUnreads(0)
  expect(badges).toEqual([1, 2, 'mark', 'none'])
})

test('closes the notifications when their user signs out', async () => {
  const close = vi.fn()
  const worker = { registration: { getNotifications: async () => [{ close }] } } as never
  await write('currentUserUid', 'amelia')
  // The same user registers again, for example from another page, so the notifications stay.
  await changeUser(worker, 'amelia')
  expect(close).not.toHaveBeenCalled()
  await changeUser(worker, null)
  expect(close).toHaveBeenCalledOnce()
})

test('a pressed notification opens in the installed app, else in the latest window, else in a new one', async () => {
  const seen: unknown[] = []
  const page = (id: string, path: string) => ({
    id,
    url: `https://app.zozi.example${path}?a=b`,
    postMessage: ({ targetUrl }: { targetUrl: string }) => seen.push([id, targetUrl]),
    focus: async () => void seen.push(id),
  })
  const press = async (pages: object[]) => {
    const clients = { matchAll: async () => pages, openWindow: async (url: string) => void seen.push(url) }
    const notification = { data: push('amelia').data, close() {} }
    await openNotification({ clients } as never, notification as never)
    // Returns what this press recorded and empties the list for the next one.
    return seen.splice(0)
  }
  const pages = [page('latest', '/patients'), page('installed', '/messages/g1')]
  // This window shows another path, so it is told the target before it gets the focus.
  expect(await press(pages)).toEqual([['latest', '/messages/g1'], 'latest'])
  await write('preferredClientId', 'installed')
  // The installed window is already at the target. Its query `?a=b` is not compared, so it gets
  // the focus without a message.
  expect(await press(pages)).toEqual(['installed'])
  expect(await press([])).toEqual(['/messages/g1'])
  // A framed page cannot open the notification.
  const viewers = [page('framed', '/pdf/viewer.html'), { ...page('teams', '/'), frameType: 'nested' }]
  expect(await press([...viewers, ...pages])).toEqual(['installed'])
  await write('preferredClientId', null)
  // The viewers come first in the list, so without the filter the first of them would be taken in
  // place of `latest`.
  expect(await press([...viewers, ...pages])).toEqual([['latest', '/messages/g1'], 'latest'])
})
