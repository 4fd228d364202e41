import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { useEventTracer } from '../event-tracer'
import type { BusEvent } from '../event-bus'
import { persist } from '../persist'
import type { OwnUser, StoredSession } from '../records/own-user'
import { scriptedServer, scriptedSharedWorkers } from '../socket/scripted-server'
import { connection } from './connection'
import { requests } from './requests'
import { signIn } from './sign-in'
import { testRoot } from './test-root'
import { _user } from './user'

const amelia = { user_uid: 'amelia', token: 'token-of-amelia', first_name: 'Amelia' }
const tom = { user_uid: 'tom', token: 'token-of-tom', first_name: 'Tom' }

type Reply = [status: number, body: unknown]

/** A page whose server answers HTTP requests with the entries of `served`, by path. */
function page(served: Record<string, Reply> = {}, answers: Parameters<typeof testRoot>[0]['answers'] = {}) {
  /** The requests and events of the page, in order. */
  const happened: unknown[] = []
  const posted: { path: string; body: never }[] = []
  vi.stubGlobal(
    'fetch',
    vi.fn(async (url: string, { body }: RequestInit = {}) => {
      const path = url.replace('http://server.test', '')
      happened.push(path)
      if (body) posted.push({ path, body: JSON.parse(body as string) as never })
      const reply = served[path]
      if (!reply) throw new TypeError('Failed to fetch')
      return new Response(JSON.stringify(reply[1]), { status: reply[0] })
    }),
  )
  const close = vi.fn()
  const test = testRoot({
    slices: [signIn, _user],
    answers: {
      logout: () => {
        happened.push('logout')
        return {}
      },
      'reactivate-user': {},
      ...answers,
    },
    config: { initPath: '/reset-password/secret-code' },
    members: { yarv: { state: 'CONNECTED', close }, serverStatusCheck: vi.fn() },
  })
  const events: BusEvent[] = [
    'login-success',
    'login-failure',
    'login-oidc-failure',
    'login-success-sso',
    'logout-complete',
  ]
  for (const event of events) test.root.when(test.root, event, () => happened.push(event))
  return { ...test, happened, posted, close, served }
}

const stored = () => persist.obfuscation.getItem<StoredSession>('lastLogin')

const accept = (user: OwnUser): Record<string, Reply> => ({ '/api/login': [200, { data: user }] })

beforeEach(() => {
  localStorage.clear()
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

describe('signing in', () => {
  it('ends the session of the user in another tab, there and on the server', async () => {
    vi.spyOn(console, 'log').mockReturnValue()
    scriptedSharedWorkers()
    const server = scriptedServer()
    vi.stubGlobal('fetch', async (url: string) =>
      Response.json(url.endsWith('/login') ? { data: users.shift() } : { status: 'OK' }),
    )
    const users = [amelia, tom]
    const slices = [connection, requests, signIn, _user]
    const [first, second] = [testRoot({ slices }).root, testRoot({ slices }).root]

    await first.loginUser({})
    const socket = await vi.waitFor(() => server.socket.accept())
    const signingIn = second.loginUser({})
    await vi.waitFor(() => expect(socket.requests).toContainEqual(['logout', amelia.token]))
    expect(second.userObj).toEqual({})
    socket.reply('logout', {})
    socket.cut(1000, 'LOGOUT')
    await signingIn
    await vi.waitFor(() => expect(first.userObj).toEqual({}))
    expect(second.userObj).toMatchObject(tom)
    expect(stored()?.userObj?.token).toBe(tom.token)
  })

  it.each<[what: string, meanwhile: StoredSession | null]>([
    ['signs out', null],
    ['signs another user in', { userObj: tom }],
  ])('signs this page out when another tab %s', async (_what, meanwhile) => {
    vi.useFakeTimers()
    const { root, happened } = page()
    root.setUserObj(amelia)
    const key = persist.fullKey('lastLogin')
    persist.obfuscation.setItem('lastLogin', meanwhile)
    window.dispatchEvent(Object.assign(new Event('storage'), { key }))
    expect(happened).toEqual(['logout-complete'])
    expect(root.userObj).toEqual({})
    await vi.runAllTimersAsync()
    expect(stored()).toEqual(meanwhile)
  })

  it('sends the same device id until the user signs out', async () => {
    const { root, posted, served } = page({ '/api/login': [401, { error: 'Wrong password' }] })
    await root.loginUser({})
    Object.assign(served, accept(amelia))
    await root.loginUser({})
    await root.userLogout('menu')
    await root.loginUser({})
    const [first, second, third] = posted
      .filter(({ path }) => path === '/api/login')
      .map(({ body }) => (body as { user_device_id: string }).user_device_id)
    expect(first).toMatch(/^[\da-f-]{36}$/)
    expect(second).toBe(first)
    expect(third).not.toBe(first)
  })

  const sso = { org_uid: 'harbourside', SAMLResponse: 'x' }
  it.each<[outcome: string, call: 'loginUser' | 'loginUserOIDC' | 'loginUserSSO', Reply, events: BusEvent[]]>(
    [
      ['an answer without a user', 'loginUser', [200, {}], ['login-failure']],
      ['a refusal', 'loginUser', [401, { error: 'No', mfaTokenRequired: true }], ['login-failure']],
      ['a deleted account', 'loginUser', [200, { data: { ...tom, deleted: true } }], ['login-failure']],
      ['an accepted code', 'loginUserOIDC', [200, { data: tom }], ['login-success']],
      ['a refused code', 'loginUserOIDC', [401, {}], ['login-oidc-failure']],
      ['an accepted identity', 'loginUserSSO', [200, { data: tom }], ['login-success']],
      [
        'an identity without an account',
        'loginUserSSO',
        [404, { error_code: 'NO_ACCOUNT_CONNECTION', data: { username: 'tom' } }],
        ['login-success-sso'],
      ],
    ],
  )('with %s fires the right event (%s)', async (_outcome, call, reply, events) => {
    const paths = {
      loginUser: '/api/login',
      loginUserOIDC: '/api/sso/oidc/login',
      loginUserSSO: '/api/sso/login',
    }
    const { root, happened } = page({ [paths[call]]: reply })
    const answer = await root[call]({ ...sso })
    expect(happened).toEqual([paths[call], ...events])
    expect(!!root.userObj.token).toBe(events[0] === 'login-success')
    if (events[0] === 'login-oidc-failure') expect(answer?.error).toBe('SSO Login failed.')
  })

  it.each(['loginUserSSO', 'loginUserOIDC'] as const)('gives nothing if %s gets no answer', async (call) => {
    vi.spyOn(console, 'error').mockReturnValue()
    const { root, happened } = page()
    expect(await root[call]({ ...sso })).toBeUndefined()
    expect(happened).toHaveLength(1)
    expect(root.serverStatusCheck).toHaveBeenCalled()
  })

  it('to a deactivated account waits for its reactivation', async () => {
    const { root, happened, sentData } = page(accept({ ...tom, deactivated: true }))
    await root.loginUser({})
    expect(root.userObj).toEqual({})
    const wsConnect = vi.spyOn(root, 'wsConnect')
    await root.reactivateUser()
    expect(happened).toEqual(['/api/login', 'login-failure', 'login-success'])
    await vi.waitFor(() => expect(sentData('reactivate-user')).toEqual([false]))
    expect(wsConnect).toHaveBeenCalledWith('reactivate user', 0)
  })
})

it.each<[Reply | undefined, error: string]>([
  [[400, { error: 'Expired', errors: { code: 'Expired' } }], 'Expired'],
  [[500, {}], 'Something went wrong.'],
  [undefined, 'The connection was lost, please try again.'],
])('a failed password reset gives its error: %j', async (reply, error) => {
  const { root } = page(reply && { '/api/reset-password': reply })
  expect(await root.resetPassword({})).toMatchObject({ error })
  expect(root.serverStatusCheck).toHaveBeenCalled()
})

it('an error page is never taken for a stored file', async () => {
  const { root } = page({ '/store/media/ward/1': [502, 'Bad gateway'], '/store/media/ward/2': [200, 'scan'] })
  await expect(root.authFetchBlob('ward/1')).rejects.toThrow()
  await expect(root.authFetch('ward/1')).rejects.toThrow()
  expect(await (await root.authFetchBlob('ward/2')).text()).toBe('"scan"')
})

describe('signing out', () => {
  const signedIn = (...args: Parameters<typeof page>) => {
    const test = page(...args)
    test.root.setUserObj(amelia)
    return test
  }

  it('happens here although the server never answers', async () => {
    vi.useFakeTimers()
    const { root, close } = signedIn({}, { logout: () => new Promise(() => {}) })
    await vi.advanceTimersByTimeAsync(0)
    const leaving = root.userLogout('menu')
    await vi.advanceTimersByTimeAsync(2999)
    expect(root.userObj.token).toBe(amelia.token)
    await vi.advanceTimersByTimeAsync(2)
    await leaving
    expect(root.userObj).toEqual({})
    expect(stored()).toBe(null)
    expect(close).toHaveBeenCalledWith(1000, 'LOGOUT')
    expect(root.wsConnected).toBe(false)
  })

  it('leaves the call before the session ends', async () => {
    const { root, happened } = signedIn()
    const leaveCallHere = async () => happened.push('leave call')
    Object.assign(root, { currentCall: { callUid: 'ward-7b' }, leaveCallHere })
    await vi.waitFor(() => expect(root.wsConnected).toBe(true))
    await root.userLogout('menu')
    expect(happened).toEqual(['leave call', 'logout', 'logout-complete'])
  })

  it('asks the server only while connected', async () => {
    const { root, happened } = signedIn()
    root.wsConnected = false
    await root.userLogout('menu')
    expect(happened).toEqual(['logout-complete'])
  })

  it('leaves the next user signed in when the answer comes late', async () => {
    let answer = () => {}
    const { root } = signedIn({}, { logout: () => new Promise((resolve) => (answer = () => resolve({}))) })
    const leaving = root.userLogout('menu')
    // The server closes the socket, and another user signs in before the answer comes.
    const reasons: string[] = []
    root.when(root, 'logout-complete', (reason) => reasons.push(reason))
    await root.postUserLogout('LOGOUT')
    expect(reasons).toEqual(['menu'])
    root.setUserObj(tom)
    answer()
    await leaving
    expect(root.userObj.token).toBe(tom.token)
  })

  it('closes the socket although a screen fails', async () => {
    vi.spyOn(console, 'error').mockReturnValue()
    const { root, close } = signedIn()
    root.when(root, 'logout-complete', () => {
      throw new Error('broken screen')
    })
    await root.postUserLogout('MICROSOFT_MISMATCH')
    expect(close).toHaveBeenCalled()
  })
})

describe('traces', () => {
  const uploads = (posted: { path: string; body: unknown }[]) =>
    posted
      .filter(({ path }) => path === '/api/event-traces')
      .map(({ body }) => body as { groupUid: string; userUid: string; appInfo: object; traces: object[] })

  it('are uploaded from when the server enables them until the user signs out', async () => {
    const { root, posted, push } = page({ '/api/event-traces': [200, {}] })
    root.setUserObj(amelia)
    useEventTracer().trace('before')
    push('update-user', { ...amelia, features: [{ identifier: 'TRACE_EVENTS' }] })
    const [start] = uploads(posted)
    expect(start!.traces).toEqual([{ event: 'startTraceGroup', payload: start!.groupUid }])
    expect(start!.appInfo).toMatchObject({ initPath: '/reset-password/SCRUBBED' })

    await root.userLogout('menu')
    await root.postUserLogout('logout route')
    const [, last, ...more] = uploads(posted)
    expect(more).toEqual([])
    expect(last).toMatchObject({ groupUid: start!.groupUid, userUid: 'amelia' })
    expect(last!.traces).toMatchObject(
      ['before', 'eventTracer:enabled', 'userLogout', 'eventTracer:disabled'].map((event) => ({ event })),
    )
    expect(JSON.stringify(last)).not.toContain(amelia.token)
    expect(root.userTrace).toBe(false)
  })

  it('are not uploaded if they contain nothing but being switched on and off', async () => {
    const { root, posted } = page({ '/api/event-traces': [200, {}] })
    root.userTrace = true
    useEventTracer().clear()
    root.enableEventTraces(true, 'test')
    root.enableEventTraces(false, 'test')
    expect(uploads(posted)).toHaveLength(1)
  })
})
