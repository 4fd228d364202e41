/*
 * Tests the phone modules with a fake root and fake devices: links that open the app, shaking, the
 * connection during pauses, and push notifications. Time is simulated, so delays of minutes pass
 * at once and Date.now moves along with the timers. Each test builds its own root, and handlers
 * that the code registers are captured and called by hand as the phone would.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { PhonePush, PhoneShell } from '@/core/phone-shell'
import type { MainRoot } from '@/core/root'
import { handleAppUrlOpen } from './app-url'
import { setupPauseResume } from './pause-resume'
import { createPushService } from './push-service'
import { shakeDetector } from './shake'

/**
 * The given members come last and replace the defaults. The router's push is also returned
 * separately, because most checks look at it.
 */
const makeRoot = (members: object = {}) => {
  const push = vi.fn()
  const root = {
    $router: { push },
    config: {},
    loading: vi.fn(),
    succeeded: vi.fn(),
    loginUserSSO: vi.fn(),
    pushNotificationsClear: vi.fn(),
    pushRegister: vi.fn(),
    trigger: vi.fn(),
    wsConnect: vi.fn(),
    workerCheck: vi.fn(),
    yarv: { close: vi.fn() },
    wsConnected: true,
    ...members,
  }
  return { push, root: root as unknown as MainRoot & typeof root }
}

beforeEach(() => void vi.useFakeTimers())

// The rows cover a trailing slash, the app-store path, and a query with hash. The last one has
// org_uid without SAMLResponse, so it opens a page instead of signing in.
test.each([
  ['https://app.zozi.example/messages/ab12/', '/messages/ab12'],
  ['https://app.zozi.example/app-store?x=1', '/?x=1'],
  ['https://app.zozi.example/patients/p1?tab=2#top', '/patients/p1?tab=2#top'],
  ['https://app.zozi.example/?org_uid=o', '/?org_uid=o'],
])('the address %s opens %s', async (url, path) => {
  const { root, push } = makeRoot()
  await handleAppUrlOpen(url, root)
  expect(push).toHaveBeenCalledWith(path)
  expect(root.initPath).toBe(path)
})

test('the return address of a single sign-on signs the user in', async () => {
  const { root, push } = makeRoot()
  await handleAppUrlOpen('https://app.zozi.example/?org_uid=o&SAMLResponse=s', root)
  expect(root.loginUserSSO).toHaveBeenCalledWith({ org_uid: 'o', SAMLResponse: 's' })
  expect(push).not.toHaveBeenCalled()
})

test('three quick movements count as a shake, slow ones do not', () => {
  const onShake = vi.fn()
  const shake = (pause: number) => {
    const detect = shakeDetector(onShake)
    // Four samples switch x between 0 and 30, which makes three movements. With a pause of 400
    // they are stamped 1000, 1400, 1800 and 2200; with 2000 they lie too far apart to count.
    for (let at = 0; at < 4; at++) detect({ x: (at % 2) * 30, y: 0, z: 0, timestamp: 1000 + at * pause })
  }
  shake(2000)
  expect(onShake).not.toHaveBeenCalled()
  shake(400)
  expect(onShake).toHaveBeenCalledTimes(1)
})

test('the socket survives a short pause and any call; a long pause closes it', () => {
  const events: Record<string, () => void> = {}
  const shell = { on: (name: string, handler: () => void) => (events[name] = handler) }
  const { root } = makeRoot()
  setupPauseResume(root, shell as unknown as PhoneShell)
  events.pause!()
  vi.advanceTimersByTime(30_000)
  events.resume!()
  // Far beyond the 120 seconds after which a pause closes the socket, so this shows that resuming
  // has cancelled that timer.
  vi.advanceTimersByTime(200_000)
  expect(root.trigger.mock.calls).toEqual([['pause'], ['resume']])
  expect(root.yarv.close).not.toHaveBeenCalled()

  root.currentCall = {} as never
  events.pause!()
  // The timer fires at 120 seconds, finds the call and starts again, so the next attempt is due at
  // 240 seconds.
  vi.advanceTimersByTime(125_000)
  expect(root.yarv.close).not.toHaveBeenCalled()
  root.currentCall = null
  // Moves to 245 seconds after the pause, past the second attempt, which now finds no call.
  vi.advanceTimersByTime(120_000)
  expect(root.yarv.close).toHaveBeenCalledWith(1000, 'PAUSE')
  root.wsConnected = false
  events.resume!()
  // Comes at the same simulated moment as the first one and is ignored, so only one connection is
  // opened.
  events.resume!()
  // Resuming takes effect after a settling time of 500 ms, hence nothing is connected before this
  // step.
  vi.advanceTimersByTime(500)
  expect(root.wsConnect).toHaveBeenCalledTimes(1)
})

test('a tapped notification opens its thread; without permission the phone is not registered', async () => {
  let tap = (_: unknown) => {}
  const device = {
    permission: vi.fn(async () => 'denied'),
    register: vi.fn(),
    onRegistration: vi.fn(async (hear: (token: string) => void) => hear('device-1')),
    // Keeps the handler of the service, so the test can play the tap of a user.
    onTap: async (handler: typeof tap) => void (tap = handler),
    clearDelivered: vi.fn(),
  }
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { root, push } = makeRoot()
  const service = createPushService(root, device as unknown as PhonePush)
  await service.initPushRegistration()
  expect(device.register).not.toHaveBeenCalled()
  device.permission.mockResolvedValue('granted')
  await service.initPushRegistration()
  expect(device.register).toHaveBeenCalledTimes(1)
  // A single entry shows that the attempt without permission sent no token.
  expect(root.pushRegister.mock.calls).toEqual([[{ push_registration_id: 'device-1' }]])

  await service.initPushHandlers()
  const meta = { type: 'chat-message', group_uid: 'g' }
  // The notification marked as foreground opens nothing. The other two do, whether meta is an
  // object or a JSON string, which makes two pushes.
  for (const data of [{ meta, foreground: true }, { meta }, { meta: JSON.stringify(meta) }]) tap(data)
  await vi.waitFor(() => expect(push).toHaveBeenCalledTimes(2))
  expect(push.mock.calls).toEqual(Array(2).fill(['/messages/g#force-scroll-to-bottom']))
})
