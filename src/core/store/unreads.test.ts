import { nextTick, watch } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { KnownOrg } from '../records/orgs'
import type { KnownTeam } from '../records/teams'
import { testRoot } from './test-root'
import { _notifications, emptyUnreads } from './unreads'

const asking = { user_uid: 'x', level: 'PENDING_REQUEST' } as const
const team = (team_uid: string, myLevel: string, members: object[] = []) =>
  ({ team_uid, myLevel, members }) as KnownTeam
const org = (level: string, unreadPosts = 0, members: object[] = [], isFollower = false) =>
  ({ level, unreadPosts, members, isFollower }) as KnownOrg

const setUp = (members: object = {}) =>
  testRoot({
    slices: [_notifications],
    answers: { 'user-unreads': { error: 'busy' } },
    members: { myTeams: [], myOrgs: [], unreadIncomingCasesCount: 0, userObj: { token: 't' }, ...members },
  })

describe('the badge', () => {
  const sets = {
    ...emptyUnreads(),
    groups: { all: ['g1', 'g2'], single: ['g1'], multi: ['g2'] },
    teams: ['active', 'inactive'],
  }

  it('counts unread items and open requests, and triggers an event with the number', async () => {
    const { root, push } = setUp({
      unreadIncomingCasesCount: 3,
      myTeams: [
        team('active', 'MEMBER', [asking]),
        team('inactive', 'ADMIN_INACTIVE'),
        team('led', 'ADMIN', [asking, asking]),
      ],
      myOrgs: [org('MEMBER', 3), org('ADMIN', 0, [asking]), org('FOLLOWER', 5)],
    })
    const told = vi.fn()
    root.when(root, 'unread-notifications', told)
    push('update-unreads', sets)
    await nextTick()
    // 2 conversations, 3 cases, 1 team chat, 2 requests to a team, 1 organisation with news, 1 request to one
    expect(root.unreadNotifyNumber).toBe(10)
    expect(told).toHaveBeenLastCalledWith(10)
  })
})

it('updates the sections that changed, and triggers no watcher when none did', async () => {
  const { root, push } = setUp()
  push('update-unreads', { groups: { all: ['g1'], single: ['g1'], multi: [] } })
  push('update-unreads', { teamCases: { all: [], claimed: ['t:1'], to_action: [] } })
  push('update-unreads', { teamCases: ['t:1', 't:2', 'other:1'] })
  expect(root.unreads).toMatchObject({ groups: { all: ['g1'] }, teamCases: { claimed: ['t:1'] } })
  expect(root.getTeamCasesUnread('t')).toEqual(['t:1', 't:2'])

  const woken = vi.fn()
  watch(() => root.unreads, woken, { deep: true })
  push('update-unreads', JSON.parse(JSON.stringify(root.unreads)))
  await nextTick()
  expect(woken).not.toHaveBeenCalled()
})

it.each([
  ['an invitation', team('a', 'PENDING_INVITE'), 1, 0],
  ['unread chat, also while inactive', team('chat', 'MEMBER_INACTIVE'), 1, 0],
  ['unread chat of a team that the user left', team('chat', 'REMOVED'), 0, 0],
  ['unread cases', team('cases', 'MEMBER'), 1, 1],
  ['requests to join', team('a', 'ADMIN', [asking]), 1, 0],
  ['requests that others decide', team('a', 'MEMBER', [asking]), 0, 0],
])('a team wants attention for %s', (_, record, normally, inFocusMode) => {
  const unreads = { ...emptyUnreads(), teams: ['chat'] }
  unreads.teamCases.all = ['cases:7']
  const marked = [false, true].map((focusMode) => {
    const { root, push } = setUp({ focusMode })
    push('update-unreads', unreads)
    return root.getBinaryUnreadTeam(record)
  })
  expect(marked).toEqual([normally, inFocusMode])
})

it.each([
  ['an invitation', org('PENDING_INVITE'), 1],
  ['news for followers', org('FOLLOWER', 1, [], true), 1],
  ['news of an organisation that was left', org('REMOVED', 1), 0],
  ['requests to join', org('ADMIN', 0, [asking]), 1],
  ['requests that others decide', org('MEMBER', 0, [asking]), 0],
])('an organisation wants attention for %s', (_, record, marked) => {
  expect(setUp().root.getBinaryUnreadOrg(record)).toBe(marked)
})

describe('push messages', () => {
  const subscription = { push_registration_id: 'id' }

  beforeEach(() => {
    vi.useFakeTimers()
    vi.stubGlobal('device', { uuid: 'phone' })
  })
  afterEach(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  it('registers the device once there is a connection, and gives up after five attempts', async () => {
    const { root, sentData } = setUp()
    root.wsConnected = false
    void root.pushRegister(subscription)
    await vi.advanceTimersByTimeAsync(3200)
    root.wsConnected = true
    await vi.advanceTimersByTimeAsync(10_000)
    expect(sentData('push-register')).toEqual([])

    void root.pushRegister(subscription)
    await vi.advanceTimersByTimeAsync(100)
    expect(sentData('push-register')).toEqual([{ ...subscription, token: 't', device: { uuid: 'phone' } }])
  })

  it('clears delivered messages once, however often it was asked for without a connection', () => {
    const { root, sentData } = setUp()
    root.wsConnected = false
    root.pushNotificationsClear()
    root.pushNotificationsClear()
    root.wsConnected = true
    root.trigger('connected')
    root.trigger('connected')
    expect(sentData('push-notifications-clear')).toEqual([{ token: 't' }])
  })
})

it('counts the first load as done when it is refused', async () => {
  const { root } = setUp()
  await root.getMyUnreads()
  expect(root.wsReady('user-unreads')).toBe(true)
})
