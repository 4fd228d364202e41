import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Config } from '../config'
import type { Root } from '../root'
import { scriptedServer, scriptedSharedWorkers } from '../socket/scripted-server'
import { connection } from './connection'
import { requests } from './requests'
import { testRoot } from './test-root'

let server: ReturnType<typeof scriptedServer>
let status: string

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
  server = scriptedServer()
  status = 'OK'
  vi.stubGlobal('fetch', async () => Response.json({ status }))
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  localStorage.clear()
})

const amelia = { user_uid: 'amelia', token: 'secret' }

/** Opens a page with a signed-in user. */
function openPage(config: Partial<Config> = {}) {
  const heard: string[] = []
  const test = testRoot({
    slices: [connection, requests],
    config: { threadType: 'inline', ...config },
    members: {
      userObj: amelia,
      browserFocus: true,
      lastLogin: { deviceId: 'device' },
      postUserLogout: vi.fn(),
    },
  })
  test.root.when(test.root, 'connected', () => heard.push('connected'))
  return { ...test, heard }
}

const connect = async () => {
  await vi.advanceTimersByTimeAsync(150)
  return server.socket.accept()
}

/** Brings the server back, and accepts the next connection within these seconds. */
async function comeBack(seconds: number) {
  server.isDown = false
  for (let second = 0; second < seconds && server.socket.readyState; second++)
    await vi.advanceTimersByTimeAsync(1000)
  server.socket.accept()
}

it('connects once for several calls, as the signed-in user', async () => {
  const { root, heard } = openPage()
  root.wsConnect('again')
  root.wsConnect('and again')
  const socket = await connect()
  expect(server.sockets).toHaveLength(1)
  expect(socket.url).toBe('ws://server.test/ws')
  expect(socket.received).toEqual([
    ['_auth', { username: 'amelia', token: 'secret', appType: 'web', isGuestApp: false, path: '' }],
  ])
  expect(heard).toEqual(['connected'])
  expect(root.wsConnected).toBe(true)

  Object.assign(root, { userObj: {} })
  root.wsConnect('signed out')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(server.sockets).toHaveLength(1)
})

it('connects when the server has told its status, or after 1.3 seconds without an answer', async () => {
  openPage()
  await vi.advanceTimersByTimeAsync(1)
  expect(server.sockets).toHaveLength(1)

  vi.stubGlobal('fetch', () => new Promise(() => {}))
  openPage()
  await vi.advanceTimersByTimeAsync(1200)
  expect(server.sockets).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(200)
  expect(server.sockets).toHaveLength(2)
})

it('hides a short break, and reconnects after a long one', async () => {
  const { root, heard } = openPage()
  const socket = await connect()
  socket.cut()
  await vi.advanceTimersByTimeAsync(1000)
  expect(root.wsConnected).toBe(true)
  server.socket.accept()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(root.wsConnected).toBe(true)

  server.isDown = true
  server.socket.cut()
  await vi.advanceTimersByTimeAsync(5100)
  expect(root.wsConnected).toBe(false)
  await vi.advanceTimersByTimeAsync(30 * 60_000)
  await comeBack(121)
  expect(root.wsConnected).toBe(true)
  expect(root.wsConnectionAttempts).toBe(0)
  expect(heard).toEqual(['connected', 'connected', 'connected'])
})

it.each<[string, (root: Root) => unknown]>([
  ['returns to the page', (root) => root.trigger('browser-focus', true)],
  ['presses a key', () => window.dispatchEvent(new Event('keydown'))],
])('connects soon after a long break when the user %s', async (_, comeBack) => {
  const { root } = openPage()
  ;(await connect()).cut()
  server.isDown = true
  await vi.advanceTimersByTimeAsync(30 * 60_000)
  server.isDown = false
  comeBack(root)
  await vi.advanceTimersByTimeAsync(6000)
  server.socket.accept()
  expect(root.wsConnected).toBe(true)
})

it('keeps trying when the server was down from the start', async () => {
  server.isDown = true
  const { root } = openPage()
  await vi.advanceTimersByTimeAsync(5 * 60_000)
  await comeBack(121)
  expect(root.wsConnected).toBe(true)
})

it('tries again after 1, 4, 9 and 16 seconds', async () => {
  const { root } = openPage()
  await connect()
  root.wsConnected = false
  const attempts: number[] = []
  const start = Date.now()
  root.wsConnect = () => attempts.push((Date.now() - start) / 1000)
  root.wsReconnect('test', 1000)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(attempts).toEqual([0, 1, 5, 14, 30])
})

it.each([
  ['LOGOUT', ['LOGOUT']],
  ['AUTH_FAIL', ['!!WS deny auth'], ['AUTH_FAIL']],
  ['kick_maintenance', ['kick_maintenance']],
  ['IDLE_TIMEOUT'],
])('a close with the reason "%s" signs out with %j', async (reason, ...signOuts) => {
  const { root } = openPage()
  ;(await connect()).cut(1000, reason)
  expect(vi.mocked(root.postUserLogout).mock.calls).toEqual(signOuts)
})

it('stays closed while the phone app sleeps', async () => {
  const { root } = openPage()
  await connect()
  root.yarv?.close(1000, 'PAUSE')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(root.wsConnected).toBe(false)
  expect(server.sockets).toHaveLength(1)
  root.wsConnect('app resume')
  await connect()
  expect(root.wsConnected).toBe(true)
})

it('waits for the end of a maintenance', async () => {
  status = 'maintenance'
  const { root } = openPage()
  await root.serverStatusCheck()
  root.wsConnect('impatient')
  await vi.advanceTimersByTimeAsync(150_000)
  expect(server.sockets).toHaveLength(0)
  status = 'OK'
  await vi.advanceTimersByTimeAsync(61_000)
  expect(server.sockets).not.toHaveLength(0)
})

it('does not connect to a server that comes back in maintenance until that ends', async () => {
  const { root } = openPage()
  await connect()
  server.isDown = true
  server.socket.cut()
  await vi.advanceTimersByTimeAsync(10_000)
  status = 'maintenance'
  await vi.advanceTimersByTimeAsync(10_000)
  expect(root.serverStatus).toBe('maintenance')
  server.isDown = false
  const { length } = server.sockets
  await vi.advanceTimersByTimeAsync(150_000)
  expect(server.sockets).toHaveLength(length)
  status = 'OK'
  await comeBack(61)
  expect(root.wsConnected).toBe(true)
})

it('always gives an envelope, and shows its error with `succeeded`', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { root, toasts } = openPage()
  const socket = await connect()
  const filters = { archived: false }
  const asked = root.wsApi('my-patients', { filters })
  filters.archived = true
  await null
  expect(socket.requests).toEqual([['my-patients', { filters: { archived: false } }]])
  socket.reply('my-patients', null)
  const reply = await asked
  expect(root.succeeded(reply)).toBe(false)
  expect(toasts).toEqual([['response', expect.objectContaining({ error: expect.any(String) })]])
  expect(root.succeeded({ data: [] })).toBe(true)
  await expect(root.wsApi('mark-group-read', 'group', true)).resolves.toBeUndefined()
})

it('replaces a worker that does not answer by one that all tabs share', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const deaf = vi.fn(function () {
    return { port: { postMessage() {} } }
  })
  vi.stubGlobal('SharedWorker', deaf)
  const tabs = [openPage({ threadType: 'shared' }), openPage({ threadType: 'shared' })]
  await vi.advanceTimersByTimeAsync(2000)
  scriptedSharedWorkers()
  await vi.advanceTimersByTimeAsync(5000)
  server.socket.accept()
  await vi.advanceTimersByTimeAsync(100)
  expect(server.sockets).toHaveLength(1)
  for (const { root } of tabs) expect(root.wsConnected).toBe(true)
})

it('replaces a worker at once if its script failed to load', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.stubGlobal('SharedWorker', function () {
    const worker = { port: { postMessage() {} }, onerror() {} }
    setTimeout(() => worker.onerror())
    return worker
  })
  const { root } = openPage({ threadType: 'shared' })
  await vi.advanceTimersByTimeAsync(10)
  scriptedSharedWorkers()
  await vi.advanceTimersByTimeAsync(500)
  server.socket.accept()
  await vi.advanceTimersByTimeAsync(100)
  expect(root.wsConnected).toBe(true)
})
