/*
 * Checks how a connection that begins before the page has loaded passes to the page's
 * `YarvClient`, and when it must not. A test runs `connectEarly` against a scripted server and
 * steers the socket and the status answer by hand. Where the takeover matters, it then calls
 * `startPage`, whose client finds the running worker through `globalThis.earlyStart`. Timers are
 * fake, so waiting times pass only when a test advances them.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { persist } from '../persist'
import { scriptedServer, scriptedSharedWorkers } from './scripted-server'

let server: ReturnType<typeof scriptedServer>
/** Answers the request for the server's status. */
let answer: (status: string) => void

const session = (name: string) => ({ user_uid: name, token: `token of ${name}` })
const store = (name?: string) =>
  persist.obfuscation.setItem('lastLogin', name ? { userObj: session(name) } : null)

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
  server = scriptedServer()
  scriptedSharedWorkers()
  const status = new Promise<Response>((resolve) => (answer = (status) => resolve(Response.json({ status }))))
  vi.stubGlobal('fetch', () => status)
  persist.setItem('qe:forceHost', 'http://localhost:6001')
  store('amelia')
  // The dynamic imports below then evaluate their modules afresh, so module state does not pass
  // from one test to the next.
  vi.resetModules()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  globalThis.earlyStart = undefined
  localStorage.clear()
})

const connectEarly = async () => void (await import('./early')).connectEarly('shared')

/** Starts the page with the session of this user, or without one. */
async function startPage(name?: string) {
  const { YarvClient } = await import('.')
  const { channelOptions } = await import('./channel')
  const { buildInfo } = await import('../build-info')
  const heard: unknown[] = []
  let token: string | undefined
  // No `threadType` is given, so the client falls back to "shared". This and the worker's name
  // must match what `connectEarly` started, or `takeEarlyWorker` makes the page leave that worker.
  const client = new YarvClient({
    ...channelOptions({ apiHost: 'http://localhost:6021', buildInfo }),
    session: () => token,
    onstatechange: (state) => heard.push(state),
    onauthenticated: () => heard.push('accepted'),
    onmessage: (push) => heard.push(push),
  })
  // Until `token` is set, the client drops what the worker reports for a session, as on a page
  // that has not restored its own yet.
  await vi.advanceTimersByTimeAsync(50)
  if (!name) client.leave()
  else {
    token = session(name).token
    client.connect({ username: name, token, appType: 'web', isGuestApp: false, path: '/messages' })
  }
  await vi.advanceTimersByTimeAsync(50)
  return { client, heard }
}

const namesOf = ({ received }: typeof server.socket) =>
  received.map(([name, data]) => [name, (data as { username: string }).username])

it('hands an authenticated connection over to the page', async () => {
  await connectEarly()
  server.socket.open()
  expect(server.socket.received).toEqual([])
  answer('OK')
  // Far below `statusPatience`, so the sign-in here follows from the answer and not from the end
  // of the wait.
  await vi.advanceTimersByTimeAsync(1)
  expect(namesOf(server.socket)).toEqual([['_auth', 'amelia']])
  server.socket.accept()

  const { client, heard } = await startPage('amelia')
  expect(heard).toEqual(['CONNECTED', 'accepted'])
  server.socket.say('team-push', [1])
  await vi.advanceTimersByTimeAsync(50)
  expect(heard).toContainEqual(['team-push', [1]])
  expect(server.sockets).toHaveLength(1)

  client.retire()
  await vi.advanceTimersByTimeAsync(3100)
  expect(server.socket.readyState).toBe(3)
})

it('keeps a connection that was lost and has reopened before the page connects', async () => {
  await connectEarly()
  server.socket.open()
  server.socket.cut()
  await vi.advanceTimersByTimeAsync(5)
  server.socket.open()
  answer('OK')
  await vi.advanceTimersByTimeAsync(5)
  server.socket.accept()
  const { client } = await startPage('amelia')
  const reply = client.send('my-teams')
  await vi.advanceTimersByTimeAsync(1000)
  server.socket.reply('my-teams', 'mine')
  expect(await reply).toBe('mine')
  // The socket that was cut and the one that replaced it; a third would mean that the page had
  // opened its own.
  expect(server.sockets).toHaveLength(2)
})

it.each<[what: string, happen: () => unknown, isConnected: boolean]>([
  ['a server that does not say how it is', () => {}, true],
  ['a maintenance, which would sign everybody out', () => answer('maintenance'), false],
  ['a sign-out in another tab', () => (store(), setTimeout(answer, 100, 'OK')), false],
])('meets %s', async (_, happen, isConnected) => {
  await connectEarly()
  server.socket.open()
  // The sign-out empties the store at once, but the status comes 100 ms later, so `connectEarly`
  // no longer finds the token it started with.
  happen()
  // Ten milliseconds short of `statusPatience` (1300), so silence does not count as "OK" yet. The
  // next step ends at 3290, when it does.
  await vi.advanceTimersByTimeAsync(1290)
  expect(server.socket.received).toEqual([])
  await vi.advanceTimersByTimeAsync(2000)
  expect(namesOf(server.socket)).toEqual(isConnected ? [['_auth', 'amelia']] : [])
  expect(server.socket.readyState).toBe(isConnected ? 1 : 3)
  expect(server.sockets).toHaveLength(1)
})

it.each([['tom'], [undefined]])(
  'closes the connection of the previous user when the page finds the session of %s',
  async (next) => {
    await connectEarly()
    answer('OK')
    await vi.advanceTimersByTimeAsync(1)
    const early = server.socket.accept()
    const { heard } = await startPage(next)
    early.say('new-chat-message', { message: 'for Amelia' })
    await vi.advanceTimersByTimeAsync(3100)
    expect(early.readyState).toBe(3)
    for (const socket of server.sockets.slice(1)) socket.accept()
    // The early script signs Amelia in once. Tom adds one sign-in of his own; with no next user,
    // hers stays the only one.
    expect(server.sockets.flatMap(namesOf)).toEqual(
      ['amelia', next].flatMap((name) => (name ? [['_auth', name]] : [])),
    )
    expect(JSON.stringify(heard)).not.toContain('for Amelia')
  },
)
