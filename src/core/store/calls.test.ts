import { nextTick, watch } from 'vue'
import { expect, it, vi } from 'vitest'
import type { CallObj } from '../records/calls'
import { _rtc } from './calls'
import { testRoot } from './test-root'

const call = (callUid: string, members: Record<string, string> = {}): CallObj => ({
  callUid,
  members: Object.entries(members).map(([user_uid, state]) => ({ user_uid, state })),
  creator: null,
  initTime: null,
  endTime: null,
  attended: [],
})

const setUp = (answers: Parameters<typeof testRoot>[0]['answers'] = {}) => {
  const made = testRoot({
    slices: [_rtc],
    answers,
    members: { userObj: { user_uid: 'amelia' }, knownUser: (user_uid: string) => ({ user_uid }) },
  })
  const ended: string[] = []
  made.root.when(made.root, 'rtc-kill-call', (callUid) => ended.push(callUid))
  const connect = async () => {
    made.root.trigger('connected')
    await new Promise((resolve) => setTimeout(resolve))
  }
  return { ...made, ended, connect }
}

it('knows the call that the user is in, until it ends', () => {
  const { root, push, ended } = setUp()
  push('rtc-sync-call', [
    call('invited', { amelia: 'LEFT' }),
    call('running', { tom: 'INCALL', amelia: 'INCALL' }),
  ])
  push('rtc-peer-offer', {})
  expect(root.currentCall).toMatchObject({
    callUid: 'running',
    host: 'http://app.test',
    me: { state: 'INCALL' },
    _members: [{ userObj: { user_uid: 'tom' } }, { userObj: { user_uid: 'amelia' } }],
  })
  push('rtc-kill-call', 'running')
  expect(ended).toEqual(['running'])
  expect(root.currentCall).toBeNull()
})

it('ends a call only when a complete list from the server lacks it', async () => {
  const { root, answers, ended, connect } = setUp()
  const calls = () => root.rtcCalls.map((known) => known.callUid)
  root.rtcSyncCall([call('a'), call('b')])

  answers['rtc-current-calls'] = { error: 'busy' }
  await connect()
  answers['rtc-current-calls'] = call('c')
  await connect()
  expect(calls()).toEqual(['a', 'b', 'c'])

  answers['rtc-current-calls'] = () => {
    root.rtcSyncCall(call('begins meanwhile'))
    return [call('b')]
  }
  await connect()
  expect(calls()).toEqual(['b', 'begins meanwhile'])
  answers['rtc-current-calls'] = []
  await connect()
  expect(calls()).toEqual([])
  expect(ended).toEqual(['a', 'c', 'b', 'begins meanwhile'])
})

it('triggers no watcher when a reconnect brings the same calls', async () => {
  const { root, connect } = setUp({ 'rtc-current-calls': [call('a', { amelia: 'INCALL' })] })
  await connect()
  const woken = vi.fn()
  watch(() => root.callObjStore, woken, { deep: true })
  await connect()
  await nextTick()
  expect(woken).not.toHaveBeenCalled()
})
