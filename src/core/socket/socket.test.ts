/*
 * Runs client, worker and session together against the scripted server, on a fake clock. A test
 * signs in one or more tabs, plays the server through server.socket and moves the clock, then
 * checks what the tabs heard and what the sockets received. Since server.socket is the newest
 * socket, a test that needs an earlier one has to keep it before the next one opens.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { YarvClient } from '.'
import { scriptedServer, scriptedSharedWorkers } from './scripted-server'

let server: ReturnType<typeof scriptedServer>

// The clock and both globals have to be replaced before a tab is made. The new server starts with
// an empty list of sockets, so the counts in a test include only its own.
beforeEach(() => {
  vi.useFakeTimers()
  server = scriptedServer()
  scriptedSharedWorkers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Long enough for the first reopening, which comes after 1 ms, and too short for the second, which
 * takes another 500 ms.
 */
const settle = () => vi.advanceTimersByTimeAsync(20)

/** A tab whose user may change. */
class Tab {
  /**
   * What the callbacks reported, in order of arrival.
   */
  heard: unknown[] = []
  client = new YarvClient({
    socketPath: 'ws://server.test/ws',
    // Reads the token at the time of the call, so a test can change the user without telling the
    // client.
    session: () => this.token,
    onmessage: (push) => this.heard.push(push),
    onauthenticated: () => this.heard.push('accepted'),
    onclose: ({ reason }) => this.heard.push(`closed ${reason}`),
    ondenyauth: () => this.heard.push('denied'),
  })
  token?: string

  signIn(token: string) {
    // Comes before connect, so that the client already finds the new session if it asks for it
    // meanwhile.
    this.token = token
    this.client.connect({ username: `user of ${token}`, token, appType: 'web', isGuestApp: false, path: '/' })
    return this
  }
}

it('opens a lost socket again, at first at once and then after growing pauses', async () => {
  new Tab().signIn('a')
  // Spares the first socket, which exists already, and refuses those that follow.
  server.isDown = true
  server.socket.accept().cut()
  await vi.advanceTimersByTimeAsync(60_000)
  const times = server.sockets.map(({ openedAt }) => openedAt)
  const pauses = times.slice(1).map((time, index) => time - times[index]!)
  // The ten attempts end after 22,501 ms. The rest of the 60 seconds shows that no other follows.
  expect(pauses).toEqual([1, 500, 1000, 1500, 2000, 2500, 3000, 3500, 4000, 4500])
})

it('keeps the connection that is about to open when a page connects', async () => {
  const tab = new Tab().signIn('a')
  server.socket.accept().cut()
  // The second and third sockets fail too, so the fourth is opening after another 1000 ms. The
  // second signIn has to use that one instead of starting a fifth.
  for (const pause of [1, 500]) {
    await vi.advanceTimersByTimeAsync(pause)
    server.socket.cut()
  }
  await vi.advanceTimersByTimeAsync(1000)
  tab.signIn('a')
  server.socket.accept()
  await vi.advanceTimersByTimeAsync(5000)
  expect(server.sockets).toHaveLength(4)
})

// With code 1000 the reason decides: an idle timeout reopens, a logout does not.
it.each([
  [1000, 'IDLE_TIMEOUT', true],
  [1000, 'LOGOUT', false],
  [1001, '', false],
  [1005, '', true],
  [1006, '', true],
  [4000, '', true],
])('after a close %i "%s" opens again: %s', async (code, reason, isReopened) => {
  new Tab().signIn('a')
  server.socket.accept().cut(code, reason)
  await settle()
  expect(server.sockets).toHaveLength(isReopened ? 2 : 1)
})

it('holds requests until the server accepts the session, and gives each caller its own reply', async () => {
  const tab = new Tab()
  const { client } = tab
  const asked = [client.send('my-teams'), client.send('get-contact-objs', ['x'])]
  // A request without a reply resolves at once, even though it has not left yet.
  await expect(client.send('mark-group-read', 'g', true)).resolves.toBeUndefined()
  tab.signIn('a')
  expect(server.socket.requests).toEqual([])
  server.socket.accept()
  await settle()
  expect(server.socket.requests).toEqual([
    ['my-teams', null],
    ['get-contact-objs', ['x']],
    ['mark-group-read', 'g'],
  ])
  // The last frame is the request that wants no reply, so it carries null instead of an id.
  expect(server.socket.received.at(-1)![2]).toBeNull()

  // Answers in reverse order, to show that replies are matched by id and not by position.
  server.socket.reply('get-contact-objs', { data: ['second'] })
  server.socket.reply('my-teams', { data: ['first'] })
  await settle()
  await expect(Promise.all(asked)).resolves.toEqual([{ data: ['first'] }, { data: ['second'] }])
})

it('sends requests also if the page restores its session while the server accepts it', async () => {
  const tab = new Tab().signIn('a')
  // The token is missing when the state arrives and back when the acceptance does, so the page may
  // judge the two differently. The request still has to leave, and only once.
  tab.token = undefined
  server.socket.open()
  await settle()
  // The page gets the state at once, and the acceptance a moment later.
  server.socket.accept()
  tab.token = 'a'
  await settle()
  void tab.client.send('my-teams')
  tab.signIn('a')
  await settle()
  expect(server.socket.requests).toEqual([['my-teams', null]])
})

it('answers the requests of a lost connection with an error, and never sends them again', async () => {
  const { client } = new Tab().signIn('a')
  server.socket.accept()
  await settle()
  const sent = client.send('send-chat-message', { message: 'x' })
  server.socket.cut()
  await settle()
  await expect(sent).resolves.toHaveProperty('error')
  server.socket.accept()
  await settle()
  // The new socket must not get the chat message again, because the server may have carried it out
  // before the connection broke.
  expect(server.socket.requests).toEqual([])

  const unanswered = client.send('my-teams')
  // Longer than the patience of 120 seconds. The silence ends the wait sooner: after 30 seconds
  // the session probes the server, and 10 seconds later it gives up the connection, which answers
  // its open requests.
  await vi.advanceTimersByTimeAsync(125_000)
  await expect(unanswered).resolves.toHaveProperty('error')
})

it('notices a connection that was lost without a close event', async () => {
  new Tab().signIn('a')
  // Changes readyState without calling onclose, so nothing but a regular check can find the loss.
  server.socket.accept().readyState = 3
  await vi.advanceTimersByTimeAsync(3100)
  expect(server.sockets).toHaveLength(2)
})

it('replaces a connection on which the server no longer sends pings', async () => {
  const { client } = new Tab().signIn('a')
  server.socket.accept()
  const ask = async (times: number) => {
    for (let i = 0; i < times; i++) {
      await vi.advanceTimersByTimeAsync(25_000)
      server.socket.say('_ping')
    }
  }
  // Pings 25 seconds apart keep the silence below both limits, 30 and 60 seconds.
  await ask(10)
  expect(server.sockets).toHaveLength(1)
  // After 60 seconds of silence a probe goes out, and 10 seconds without an answer condemn the
  // connection. The remaining 10 leave room for the interval between checks.
  await vi.advanceTimersByTimeAsync(80_000)
  expect(server.sockets).toHaveLength(2)
  // The network is still down: this connection never opens.
  await vi.advanceTimersByTimeAsync(21_000)
  expect(server.sockets).toHaveLength(3)
  server.socket.accept()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(server.sockets).toHaveLength(3)

  // This connection dies before the first ping, which is noticed sooner while a request waits for its reply.
  void client.send('my-teams')
  // The silence has already lasted 30 seconds, which is the limit once a request is waiting. The
  // next check therefore sends the probe, and the connection is replaced a little over 10 seconds
  // later.
  await vi.advanceTimersByTimeAsync(16_000)
  expect(server.sockets).toHaveLength(4)
  server.socket.accept()
  await vi.advanceTimersByTimeAsync(80_000)
  expect(server.sockets).toHaveLength(5)
})

it('keeps a connection without pings as long as the server replies', async () => {
  new Tab().signIn('a')
  server.socket.accept()
  for (let minute = 0; minute < 10; minute++) {
    // The probe leaves once the silence reaches 60 seconds, so its reply at 64 is in time and
    // starts the count again. Ten rounds make ten probes.
    await vi.advanceTimersByTimeAsync(64_000)
    server.socket.reply('user-settings', {})
  }
  expect(server.sockets).toHaveLength(1)
  expect(server.socket.requests).toHaveLength(10)
  await vi.advanceTimersByTimeAsync(75_000)
  expect(server.sockets).toHaveLength(2)
})

it('never sends a request that has waited for two minutes', async () => {
  const { client } = new Tab().signIn('a')
  const inPage = client.send('send-chat-message', { message: 'Give 5 mg now' })
  await vi.advanceTimersByTimeAsync(121_000)
  await expect(inPage).resolves.toHaveProperty('error')
  server.socket.accept()
  await settle()

  // The machine falls asleep with one request in the page and one in the worker, and wakes up hours later.
  server.socket.readyState = 3
  const inWorker = client.send('team-claim-case', { case_id: 7 })
  await settle()
  const both = Promise.all([inWorker, client.send('team-claim-case', { case_id: 8 })])
  // Moves the clock without running timers, as sleep does. Both requests are now an hour old, so
  // their age has to be checked when the server accepts.
  vi.setSystemTime(Date.now() + 3_600_000)
  server.socket.accept()
  await settle()
  for (const reply of await both) expect(reply).toHaveProperty('error')
  expect(server.sockets.flatMap(({ requests }) => requests)).toEqual([])
  const fresh = client.send('my-teams')
  // Needs no pause before it, because a connected client passes a request on within the same call.
  server.socket.reply('my-teams', {})
  await expect(fresh).resolves.toEqual({})
})

it.each([
  ['takes every line and closes it', () => server.socket.onopen?.({})],
  ['accepts everybody and closes the line', () => server.socket.accept()],
])('does not storm a server that %s at once, although the page asks for more', async (_, take) => {
  const tab = new Tab().signIn('a')
  const lines = async (seconds: number) => {
    const before = server.sockets.length
    for (let second = 0; second < seconds; second++) {
      // Between two attempts the newest socket is a closed one, which must not be cut again.
      if (server.socket.readyState === 0) {
        take()
        server.socket.cut(1013)
      }
      await vi.advanceTimersByTimeAsync(1000)
      tab.signIn('a')
    }
    return server.sockets.length - before
  }
  // Lets the pauses grow first. In the next minute fewer than 13 sockets means about 5 seconds
  // between attempts, although the page connects every second.
  await lines(60)
  expect(await lines(60)).toBeLessThan(13)

  // A connection that lasts shows that the server works.
  await vi.advanceTimersByTimeAsync(5000)
  server.socket.accept()
  await vi.advanceTimersByTimeAsync(11_000)
  server.socket.cut()
  await settle()
  // A socket that is opening only 20 ms after the cut shows that the pauses have started over.
  // Acceptance alone does not achieve this, as the second row of the table shows.
  expect(server.socket.readyState).toBe(0)
})

it('shares one socket between the tabs of a session', async () => {
  const first = new Tab().signIn('a')
  server.socket.accept()
  const second = new Tab().signIn('a')
  await settle()
  const asked = [first.client.send('my-teams'), second.client.send('my-teams')]
  // Both tabs asked under the same name, and the server answers the later request. The reply must
  // reach the second tab alone.
  server.socket.reply('my-teams', { data: 'for the second' })
  server.socket.say('team-push', [1])
  await settle()

  expect(server.sockets).toHaveLength(1)
  await expect(asked[1]).resolves.toEqual({ data: 'for the second' })
  // The second tab does not make the first one load everything again.
  for (const { heard } of [first, second]) expect(heard).toEqual(['accepted', ['team-push', [1]]])
})

it('passes no messages of one user to the next', async () => {
  const tab = new Tab().signIn('a')
  const otherTab = new Tab().signIn('a')
  server.socket.accept()
  await settle()
  const old = server.socket
  const open = tab.client.send('my-teams')
  // These pushes are still on their way to the page when the user signs out below.
  old.say('update-user', { user_uid: 'user of a' })
  old.say('new-chat-message', { message: 'for the first user' })

  tab.token = undefined
  tab.client.close(1000, 'LOGOUT')
  await expect(open).resolves.toHaveProperty('error')
  await expect(tab.client.send('mark-group-read', 'from a closing screen')).resolves.toHaveProperty('error')
  // Separates two cases: a request made right after closing fails, while one made later waits for
  // the next user to sign in.
  await settle()
  expect(old.closedWith).toEqual([1000, 'LOGOUT'])
  expect(otherTab.heard.at(-1)).toBe('closed LOGOUT')

  const early = tab.client.send('reactivate-user', false)
  tab.signIn('b')
  server.socket.accept()
  await settle()
  expect(server.socket.requests).toEqual([['reactivate-user', false]])
  server.socket.reply('reactivate-user', {})
  await expect(early).resolves.toEqual({})
  expect(tab.heard).not.toContainEqual(['new-chat-message', expect.anything()])
})

it('replaces the socket when another user signs in without signing out', async () => {
  const tab = new Tab().signIn('a')
  server.socket.accept()
  await settle()
  tab.token = 'b'
  // The token is already that of the next user while the old socket is still open. The request has
  // to wait for the new socket.
  const sent = tab.client.send('my-teams')
  tab.signIn('b')
  expect(server.sockets.map(({ closedWith }) => !!closedWith)).toEqual([true, false])
  server.socket.accept()
  await settle()
  expect(server.socket.requests).toEqual([['my-teams', null]])
  server.socket.reply('my-teams', {})
  await expect(sent).resolves.toEqual({})
})

it('tells a tab that it was refused, and answers its waiting requests when the client is retired', async () => {
  const tab = new Tab().signIn('a')
  server.socket.readyState = 1
  server.socket.cut(1000, 'AUTH_FAIL')
  await settle()
  // The session was never accepted, so the tab hears of the refusal but not of a close.
  expect(tab.heard).toEqual(['denied'])

  const waiting = tab.client.send('my-teams')
  tab.client.retire()
  await expect(waiting).resolves.toHaveProperty('error')
})

it('answers pings in every state, and a check of the worker before waiting pushes', async () => {
  const tab = new Tab().signIn('a')
  server.socket.say('_ping')
  // The socket has not opened yet, so no sign-in frame comes before the answer.
  expect(server.socket.received).toEqual([['_pong']])
  server.socket.accept()
  await settle()
  server.socket.say('new-chat-message', 1)
  void tab.client.workerCheck().then((isAlive) => tab.heard.push(isAlive))
  await settle()
  // The push was sent first, yet the answer to the check overtakes it.
  expect(tab.heard).toEqual(['accepted', true, ['new-chat-message', 1]])
})
