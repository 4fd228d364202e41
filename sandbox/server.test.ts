// @vitest-environment node
import { afterEach, beforeEach, expect, test } from 'vitest'
import WebSocket from 'ws'
import { startSession } from './account/accounts'
import { personUid } from './account/people'
import type { Sandbox } from './server'
import { startSandbox } from './server'

/**
 * Replaced before each test, so sessions, rules and pushes of one test cannot reach the next.
 */
let sandbox: Sandbox

beforeEach(async () => {
  sandbox = await startSandbox({ port: 0, quiet: true })
})
afterEach(() => sandbox.close())

/** Connects a page. `next` gives the next frame that it receives. */
async function connect(username: string, token: string) {
  const socket = new WebSocket(`ws://localhost:${sandbox.port}/ws`)
  // Frames that nobody has asked for yet wait in `heard`, readers that came too early in
  // `waiting`. At most one of the two has entries, which keeps the frames in order.
  const heard: unknown[][] = []
  const waiting: ((frame: unknown[]) => void)[] = []
  const hear = (frame: unknown[]) => (waiting.shift() ?? ((late) => heard.push(late)))(frame)
  socket.on('message', (text) => hear(JSON.parse(String(text))))
  // A close is queued like a frame, so a test can await a refusal in the same way as an answer.
  socket.on('close', (code, reason) => hear(['closed', code, String(reason)]))
  // `ws` throws if something is sent while the socket is still connecting, so `_auth` has to wait
  // for this.
  await new Promise((resolve) => socket.once('open', resolve))
  const send = (...frame: unknown[]) => socket.send(JSON.stringify(frame))
  send('_auth', { username, token })
  return {
    send,
    next: () =>
      new Promise<unknown[]>((resolve) => (heard.length ? resolve(heard.shift()!) : waiting.push(resolve))),
  }
}

const signIn = async (name: string) => {
  // Starts the session directly in the world, which spares the tests the password and the second
  // factor.
  const page = await connect(personUid(name), startSession(sandbox.world, personUid(name)))
  // Also takes this frame off the queue, so the next one is the first that the test itself causes.
  expect(await page.next()).toEqual(['_acceptAuth', expect.any(String)])
  return page
}

const post = async (path: string, body: unknown) => {
  const answer = await fetch(`http://localhost:${sandbox.port}${path}`, {
    method: 'POST',
    body: JSON.stringify(body),
  })
  return { status: answer.status, ...(await answer.json()) }
}

test('accepts only a live session of the same user, also after a restart', async () => {
  const amelia = personUid('amelia')
  const token = startSession(sandbox.world, amelia)
  const answerTo = async (username: string, token: string) => (await connect(username, token)).next()
  const refusal = ['closed', 1000, 'AUTH_FAIL']

  expect(await answerTo(personUid('tom'), token)).toEqual(refusal)
  expect(await answerTo(amelia, token.replace(/.$/, 'x'))).toEqual(refusal)
  // Discards the world in which the session was started; the same token must be accepted by the
  // one built after it.
  sandbox.faults.reset()
  expect(await answerTo(amelia, token)).toEqual(['_acceptAuth', expect.any(String)])
  // The getter gives the new world here, not the one that issued the token.
  sandbox.world.endSessions([token])
  expect(await answerTo(amelia, token)).toEqual(refusal)
})

test('pushes reach every page of the users concerned and no other page', async () => {
  const [laptop, phone, tom] = [await signIn('amelia'), await signIn('amelia'), await signIn('tom')]
  // Amelia's push goes first: if it reached Tom as well, his next frame would be 'a' and the last
  // check would fail.
  sandbox.world.push([personUid('amelia')], 'remove-contact', 'a')
  sandbox.world.push([personUid('tom')], 'remove-contact', 'b')
  expect(await laptop.next()).toEqual(['remove-contact', 'a'])
  expect(await phone.next()).toEqual(['remove-contact', 'a'])
  expect(await tom.next()).toEqual(['remove-contact', 'b'])
})

test('a rule refuses, loses or delays as many requests as it says', async () => {
  const page = await signIn('amelia')
  // The three rules share a name and are used up in the order in which they were added, one for
  // each request. The fourth request meets no rule.
  await post('/sandbox/rule', { name: 'qe-log', times: 1, error: 'No' })
  await post('/sandbox/rule', { name: 'qe-log', times: 1, lose: 'reply' })
  await post('/sandbox/rule', { name: 'qe-log', times: 1, delay: 50 })
  for (const id of ['refused', 'lost', 'late', 'fine']) page.send('qe-log', {}, id)
  // 'lost' gets no reply at all, and 'fine' overtakes 'late' because requests do not wait for one
  // another.
  expect([await page.next(), await page.next(), await page.next()]).toEqual([
    ['refused', { error: 'No' }],
    ['fine', {}],
    ['late', {}],
  ])
})

test('signing in asks for the second factor', async () => {
  const form = { email: 'Ingrid@zozi.example', password: 'harbourside' }
  expect(await post('/api/login', { ...form, password: 'harbour' })).toMatchObject({
    status: 401,
    attempts: 1,
  })
  // The right password alone is still answered with 401; `mfaTokenRequired` is what tells this
  // case from a wrong password.
  expect(await post('/api/login', form)).toMatchObject({
    status: 401,
    mfaTokenRequired: true,
    auth_type: 'SMS',
  })
  // The code is sent together with the email and password, not in a step of its own.
  expect(await post('/api/login', { ...form, token: '123456' })).toMatchObject({
    status: 200,
    data: { user_uid: personUid('ingrid'), token: expect.any(String) },
  })
})
