import { nextTick, watch } from 'vue'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { BusEvent } from '../event-bus'
import { persist } from '../persist'
import type { Envelope, ReplyOf } from '../protocol'
import type { StoredSession } from '../records/own-user'
import { testRoot } from './test-root'
import { _user } from './user'

const amelia = { user_uid: 'amelia', token: 'token-of-amelia' }
const tom = { user_uid: 'tom', token: 'token-of-tom' }

const store = (session: StoredSession | null) => persist.obfuscation.setItem('lastLogin', session)
const stored = () => persist.obfuscation.getItem<StoredSession>('lastLogin')

function page(answers: Parameters<typeof testRoot>[0]['answers'] = {}) {
  const postUserLogout = vi.fn()
  const test = testRoot({ slices: [_user], answers, members: { postUserLogout } })
  return { ...test, postUserLogout }
}

const signedIn = (...args: Parameters<typeof page>) => {
  const test = page(...args)
  test.root.setUserObj(amelia)
  return test
}

beforeEach(() => {
  localStorage.clear()
  vi.spyOn(console, 'warn').mockReturnValue()
})

describe('the stored session', () => {
  it.each<[StoredSession | null, BusEvent]>([
    [{ userObj: amelia }, 'login-success'],
    [{ deviceId: 'this-machine' }, 'no-credentials'],
    [null, 'no-credentials'],
  ])('%j is restored with "%s"', (session, event) => {
    const { root } = page()
    // Another tab signs in or out while this one starts.
    store(session)
    const happened: BusEvent[] = []
    for (const name of ['login-success', 'no-credentials', 'initialized'] as const)
      root.when(root, name, () => happened.push(name))
    root.trigger('router-ready', {})
    expect(happened).toEqual([event, 'initialized'])
    expect(root.userObj.token).toBe(session?.userObj?.token)
    expect(stored()).toMatchObject(session ?? {})
  })

  it.each<[what: string, meanwhile: StoredSession | null]>([
    ['signed in as another user', { userObj: tom }],
    ['signed out', null],
  ])('is not overwritten when another tab has %s', (_what, meanwhile) => {
    const { root, push } = signedIn()
    store(meanwhile)
    push('update-user', { ...amelia, features: [], locations: [] })
    expect(stored()).toEqual(meanwhile)
    root.cleanLocal()
    expect(stored()).toEqual(meanwhile)
  })

  it('loses only the user when the token is removed', () => {
    const { root } = signedIn()
    root.lastLogin = { ...root.lastLogin, deviceId: 'this-machine' }
    root.setUserObj({ token: undefined })
    expect(stored()).toEqual({ deviceId: 'this-machine' })
  })
})

describe('attributes', () => {
  it('undo only the change that the server refuses', async () => {
    let refuse = (_reply: Envelope) => {}
    const { root } = signedIn({
      'user-put-user-attr': ({ key }) =>
        key === 'focusMode' ? new Promise((resolve) => (refuse = resolve)) : {},
    })
    const refused = root.userAttrAdd('focusMode', true)
    await root.userAttrAdd('unpinnedTeams', ['ward-7b'])
    expect(root.userObj.user_attr).toMatchObject({ focusMode: true })
    refuse({ error: 'No' })
    await refused
    for (const attributes of [root.userAttr, root.userObj.user_attr])
      expect(attributes).toEqual({ features: [], unpinnedTeams: ['ward-7b'] })
  })

  it('are restored when the server refuses to remove them', async () => {
    const { root } = signedIn()
    root.updateUserAttrStore({ pinnedMsgGroups: ['icu'] })
    const removing = root.userAttrRemove('pinnedMsgGroups')
    expect(root.userAttr).toEqual({ features: [] })
    await removing
    expect(root.userAttr).toEqual({ features: [], pinnedMsgGroups: ['icu'] })
  })

  it.each<[verb: 'userAttrAdd' | 'userAttrRemove', word: string, sent: unknown[]]>([
    ['userAttrAdd', 'b', [{ key: 'features', value: ['a', 'a', 'b'] }]],
    ['userAttrAdd', 'a', []],
    ['userAttrRemove', 'a', [{ key: 'features', value: [] }]],
  ])('%s of the feature "%s" sends %j', async (verb, word, sent) => {
    const { root, sentData } = signedIn({ 'user-put-user-attr': {} })
    root.updateUserAttrStore({ features: ['a', 'a'] })
    await root[verb]('feature', word)
    expect(sentData('user-put-user-attr')).toEqual(sent)
  })
})

it('loads profile and settings at every connection and reactivates the account', async () => {
  const { root, sentData } = signedIn({
    'my-profile': {
      data: { user_uid: 'amelia', first_name: 'Amelia', last_name: 'Forde', deactivated: true },
    },
    'user-settings': { data: { notifications: { sound: 'chime' } } },
    'reactivate-user': {},
  })
  await new Promise((resolve) => root.when(root, 'user-obj-ready', resolve))
  expect(root.userObj).toMatchObject({ ...amelia, fullName: 'Amelia Forde', deactivated: false })
  expect(root.userSettings.notifications?.sound).toBe('chime')
  expect(sentData('reactivate-user')).toEqual([false])
})

it('asks once for a profile, and keeps changes that were made before it arrives', async () => {
  let answer = (_profile: ReplyOf<'my-profile'>) => {}
  const { root, push, sentData } = signedIn({
    'my-profile': () => new Promise((resolve) => (answer = resolve)),
    'user-put-user-attr': {},
  })
  await vi.waitFor(() => expect(sentData('my-profile')).toHaveLength(1))
  const loading = root.syncUserObj()
  push('update-user', { ...amelia, last_name: 'Forde', features: [], locations: [] })
  await root.userAttrAdd('pinnedMsgGroups', ['icu'])
  answer({
    data: { ...amelia, last_name: 'Maiden', email: 'amelia@zozi.example', user_attr: { features: [] } },
  })
  await loading
  expect(sentData('my-profile')).toHaveLength(1)
  expect(root.userObj).toMatchObject({ last_name: 'Forde', email: 'amelia@zozi.example' })
  expect(root.userAttr.pinnedMsgGroups).toEqual(['icu'])
})

it('triggers no watcher when a reconnect brings the same profile and settings', async () => {
  const { root } = signedIn({
    'my-profile': {
      data: { ...amelia, first_name: 'Amelia', locations: [], user_attr: { focusMode: true } },
    },
    'user-settings': { data: { notifications: { sound: 'chime' } } },
  })
  const connect = async () => {
    const ready = new Promise((resolve) => root.when(root, 'user-obj-ready', resolve))
    root.trigger('connected')
    await ready
    await nextTick()
  }
  await connect()
  const draw = vi.fn()
  watch(() => [root.userObj, root.userAttr, root.userSettings], draw)
  await connect()
  expect(draw).not.toHaveBeenCalled()
})

it('signs out when its own session expires, not when that of another device does', () => {
  const { push, postUserLogout } = signedIn()
  push('sessions-expired', ['another'])
  expect(postUserLogout).not.toHaveBeenCalled()
  push('sessions-expired', ['another', amelia.token])
  expect(postUserLogout).toHaveBeenCalledWith('session expired')
})

it('marks the current session, even if the server gives only the start of the token', async () => {
  const token = '0123456789abcdef'
  let reply: ReplyOf<'my-sessions'> = {
    data: [12, 13, 16].map((length) => ({ token: token.slice(0, length) })),
  }
  const { root } = page({ 'my-sessions': () => reply })
  root.setUserObj({ ...amelia, token })
  const { data } = await root.userSessions()
  expect(data!.map((session) => session.isCurrentSession)).toEqual([false, true, true])
  reply = { error: 'No' }
  expect(await root.userSessions()).toEqual({ error: 'No' })
})

it.each([
  ['GUEST_TEAMS', { team_uid: 'icu' }, true],
  ['GUEST_TEAMS', { team_uid: 'ward' }, false],
  ['GUEST_TEAMS', undefined, false],
  [['OTHER', 'WEB_CALL'], { team_uid: 'ward' }, true],
])('has access to %j in %j: %s', (identifiers, scope, expected) => {
  const { root } = signedIn()
  root.setUserObj({
    features: [
      { identifier: 'GUEST_TEAMS', team_uid: 'icu' },
      { identifier: 'WEB_CALL', user_uid: 'amelia' },
    ],
  })
  expect(root.hasFeatureAccess(identifiers, scope)).toBe(expected)
})

it('refuses missing settings', async () => {
  const { root, sentData } = signedIn()
  expect(await root.updateUserSettings(null as never)).toEqual({ error: 'No settings supplied' })
  expect(sentData('update-user-settings')).toEqual([])
})

it.each<[what: string, pushed: boolean[], shown: boolean]>([
  ['shows before its push has come', [], false],
  ['does not undo what another tab has changed back since', [false, true], true],
])('a saved setting %s', async (_, pushed, shown) => {
  const settings = (email: boolean) => ({ notifications: { email } })
  const { root, push } = signedIn({
    'update-user-settings'() {
      for (const email of pushed) push('user-settings-update', settings(email))
      return {}
    },
  })
  push('user-settings-update', settings(true))
  await root.updateUserSettings(settings(false))
  expect(root.userSettings.notifications?.email).toBe(shown)
})

it('does not replace an active second factor', async () => {
  const device = { auth_type: 'VIRTUAL' as const, active: true }
  const { root, answers, sentData } = signedIn({
    'user-mfa-device': { data: device },
    'user-create-mfa-device': { recoveryCodes: [] },
  })
  expect(await root.userCreateMFADevice('SMS')).toHaveProperty('error')
  expect(sentData('user-create-mfa-device')).toEqual([])
  // A device that was never activated can be replaced.
  answers['user-mfa-device'] = { data: { ...device, active: false } }
  await root.userCreateMFADevice('SMS')
  expect(sentData('user-create-mfa-device')).toEqual([{ auth_type: 'SMS' }])
})
