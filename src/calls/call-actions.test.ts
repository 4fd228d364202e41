/*
 * Checks the call actions against a test root that answers requests by name from a table, and
 * compares the requests sent, the toasts and callLink. callLink and the set of calls being started
 * belong to their modules and so outlive a test: callLink is reset before each one, the set is
 * not.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { _rtc } from '@/core/store/calls'
import { testRoot } from '@/core/store/test-root'
import { lostReply } from '@/core/socket/messages'
import { joinCall, startCall, takeUpCall } from './call-actions'
import { callLink, resetCallLink } from './call-link'

const userObj = { user_uid: 'amelia' }
const call = (callUid: string, state: string) => ({
  callUid,
  members: [{ user_uid: 'amelia', state }],
  creator: null,
  initTime: 1,
  endTime: null,
  attended: [],
})

beforeEach(() => {
  resetCallLink()
  // startCall and joinCall stop early when VideoRoom.isSupported() is false, so the browser's call
  // features are stubbed.
  vi.stubGlobal('RTCPeerConnection', class {})
  vi.stubGlobal('navigator', { mediaDevices: {} })
})

test.each([
  ['a start', { 'rtc-start-call': { error: 'Nobody is there' } }],
  [
    'a join',
    { 'rtc-start-call': { data: { callUid: 'a' } }, 'rtc-join-call': { error: 'The call is full' } },
  ],
])('after %s that was refused, the page takes up no later call', async (_, answers) => {
  const { root, toasts } = testRoot({ slices: [_rtc], answers, members: { userObj } })
  await startCall(root, 'msg_group:ward')
  expect(toasts.map(([kind]) => kind)).toEqual(['show', 'response'])
  // joinCall sets startedCall before it asks the server, so a refused join must reset it.
  expect(callLink.startedCall).toBe(false)
})

test('a call is joined although the answers to start and join were lost', async () => {
  const { root, toasts } = testRoot({
    slices: [_rtc],
    answers: {
      'rtc-start-call': lostReply(),
      'rtc-current-calls': [{ ...call('a', 'LEFT'), uid: 'ward' }],
      'rtc-join-call': () => {
        // The server has let the user in, but its answer is lost. joinCall asks a second time,
        // loses that answer too, and keeps the link because currentCall is already 'a'.
        root.rtcSyncCall(call('a', 'INCALL'))
        return lostReply()
      },
    },
    members: { userObj, knownUser: () => ({}) },
  })
  await startCall(root, 'msg_group:ward')
  expect(toasts.map(([kind]) => kind)).toEqual(['show'])
  expect(callLink).toMatchObject({ startedCall: true, callUid: 'a' })
})

test('two quick presses start one call', async () => {
  let join!: (reply: object) => void
  const { root, sent } = testRoot({
    slices: [_rtc],
    answers: {
      'rtc-start-call': { data: { callUid: 'a' } },
      'rtc-join-call': () => new Promise((resolve) => (join = resolve)),
    },
    members: { userObj, knownUser: () => ({}) },
  })
  const started = startCall(root, 'msg_group:ward')
  // `join` is assigned when the join request goes out, so the second press falls between request
  // and answer, while the target is still marked as being started.
  await vi.waitFor(() => expect(join).toBeDefined())
  void startCall(root, 'msg_group:ward')
  join({ data: {} })
  await started
  expect(sent.map(({ name }) => name)).toEqual(['rtc-start-call', 'rtc-join-call'])
})

test('a start without an answer blocks a second start of the same call, but not of another', async () => {
  const { root, sent } = testRoot({
    slices: [_rtc],
    answers: { 'rtc-start-call': () => new Promise(() => {}) },
    members: { userObj },
  })
  // These starts never settle, so 'team:icu' and 'team:theatre' stay marked for the rest of the
  // file; later tests need other targets.
  for (const target of ['team:icu', 'team:icu', 'team:theatre']) void startCall(root, target)
  await vi.waitFor(() => expect(sent).toHaveLength(2))
  expect(sent.map(({ data }) => (data as { uid?: string }).uid)).toEqual(['icu', 'theatre'])
})

test('joining a call leaves the previous call, but not when it is the same call', async () => {
  const { root, sent } = testRoot({
    slices: [_rtc],
    answers: { 'rtc-join-call': { data: {} } },
    members: { userObj, knownUser: () => ({}) },
  })
  root.rtcSyncCall([call('a', 'INCALL'), call('b', 'LEFT')])
  await joinCall(root, 'b')
  // The user is now in 'b', so the second joinCall goes to rejoinCall, which returns at once
  // because startedCall is true. No third request is sent.
  root.rtcSyncCall([call('a', 'LEFT'), call('b', 'INCALL')])
  await joinCall(root, 'b')
  expect(sent.map(({ name, data }) => [name, (data as { callUid?: string }).callUid])).toEqual([
    ['rtc-leave-call', 'a'],
    ['rtc-join-call', 'b'],
  ])
  expect(callLink).toMatchObject({ startedCall: true, callUid: 'b' })
})

test.each([
  ['the running call', 'INCALL', 'a'],
  ['no call that the user has not joined', 'LEFT', undefined],
])('a page opened for a call takes up %s', async (_, state, callUid) => {
  const { root } = testRoot({
    slices: [_rtc],
    answers: { 'rtc-current-calls': [call('a', state)] },
    members: { userObj, knownUser: () => ({}) },
  })
  await takeUpCall(root)
  // This call arrives after takeUpCall has finished and must leave callLink as it is.
  root.rtcSyncCall(call('later', 'INCALL'))
  expect(callLink).toMatchObject({ startedCall: !!callUid, callUid })
})
