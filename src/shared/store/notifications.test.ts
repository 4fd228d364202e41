/*
 * Checks the notifications slice when loading goes wrong or comes late: a first request for sounds
 * that fails, and a call that ends before the code for its toast has loaded. Events on the root
 * drive both tests, with `fetch` and `toastNotify` mocked.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { testRoot } from '@/core/store/test-root'
import { notifications } from './notifications'

afterEach(() => vi.useRealTimers())

test('the sounds of messages are loaded again when the first answer was lost', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockReturnValue()
  const sounds = [{ id: 'chime', label: 'Chime', duration: '1 s', path: 'static/sounds/chime.wav' }]
  const fetch = vi
    .fn(async () => Response.json(sounds))
    .mockRejectedValueOnce(new TypeError('Failed to fetch'))
  vi.stubGlobal('fetch', fetch)
  vi.spyOn(await import('../frame/notifications/sounds'), 'prepareSounds').mockReturnValue()
  const { root } = testRoot({ slices: [notifications], members: { currentCall: null } })
  root.trigger('initialized')
  // The slice waits 5000 ms after `initialized` before it requests the sounds and listens for
  // `connected`.
  await vi.advanceTimersByTimeAsync(5000)
  await vi.waitFor(() => expect(fetch).toHaveBeenCalledTimes(1))
  expect(root.notificationSounds).toEqual([])

  root.trigger('connected')
  await vi.waitFor(() => expect(root.notificationSounds.map(({ id }) => id)).toEqual(['chime']))
  // The sounds are present by now, so this reconnect must not fetch again.
  root.trigger('connected')
  await vi.advanceTimersByTimeAsync(0)
  expect(fetch).toHaveBeenCalledTimes(2)
})

test('a call that was cancelled while its toast was loading does not ring', async () => {
  const called = vi.spyOn(await import('../frame/notifications/messages'), 'toastNotify').mockResolvedValue()
  const members = { currentCall: null, $toaster: { close() {} } }
  const { root } = testRoot({ slices: [notifications], members })
  const call = (callUid: string) =>
    root.trigger('incoming-notification', { title: 'Tom', data: { body: { callObj: { callUid } } } })
  call('given up')
  call('waiting')
  // Both handlers still await the import here, so the call is marked as ended before either
  // resumes.
  root.trigger('rtc-kill-call', 'given up')
  await vi.waitFor(() => expect(called).toHaveBeenCalled())
  // The handlers resume in order, so a toast for the first call would already be recorded.
  expect(called.mock.calls.map(([, { data }]) => data.body)).toEqual([{ callObj: { callUid: 'waiting' } }])
})
