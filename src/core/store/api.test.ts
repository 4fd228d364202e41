import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { scriptedServer } from '../socket/scripted-server'
import { _api } from './api'
import { testRoot } from './test-root'
import { _user } from './user'

let server: ReturnType<typeof scriptedServer>

beforeEach(() => {
  vi.useFakeTimers()
  for (const kind of ['log', 'warn'] as const) vi.spyOn(console, kind).mockImplementation(() => {})
  server = scriptedServer()
  vi.stubGlobal('fetch', async (_url: string, { body }: { body?: string }) => {
    const { email } = JSON.parse(body ?? '{}')
    return Response.json({ data: { user_uid: email, token: `token of ${email}` }, status: 'OK' })
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  localStorage.clear()
})

it('ends one session before the next begins', async () => {
  const { root, app } = testRoot({
    slices: [_api, _user],
    config: { threadType: 'inline' },
    members: { browserFocus: true },
  })
  Object.assign(app.config.globalProperties, {
    $prompt: { yesNo: () => ({ answer: Promise.resolve(true) }) },
    $route: { path: '/', meta: { noLoginRequired: true } },
  })
  const signIn = async (email: string) => {
    const signedIn = root.loginUser({ email, password: 'x' })
    await vi.advanceTimersByTimeAsync(4000)
    await signedIn
    return server.socket.accept()
  }

  const first = await signIn('amelia')
  expect(first.received[0]).toEqual(['_auth', expect.objectContaining({ username: 'amelia' })])
  const open = root.wsApi('my-teams')
  await vi.advanceTimersByTimeAsync(10)
  first.cut()
  const waiting = root.wsApi('my-orgs')

  const second = await signIn('tom')
  expect(root.userObj.user_uid).toBe('tom')
  expect(second.received[0]).toEqual(['_auth', expect.objectContaining({ username: 'tom' })])
  for (const reply of [open, waiting]) await expect(reply).resolves.toHaveProperty('error')
  const names = second.requests.map(([name]) => name)
  expect(names).not.toContain('my-orgs')
  expect(names).not.toContain('my-teams')
})
