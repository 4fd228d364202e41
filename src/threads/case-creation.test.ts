import { beforeEach, expect, test, vi } from 'vitest'
import { nextUser } from '@/core/per-root'
import { persist } from '@/core/persist'
import type { MainRoot } from '@/core/root'
import { lostReply } from '@/core/socket/messages'
import { useCaseCreation } from './case-creation'
import { sendingCase, sendingItsFiles } from './case-errands'

beforeEach(() => {
  localStorage.clear()
  persist.user = 'amelia'
})

interface Sent {
  subject: string
  message: string | null
  team_uids: string[]
  user_uids?: string[]
}

const form: Sent = { subject: 'Bed request', message: null, team_uids: ['icu'] }

/** A server that may lose its answer, and a user who answers "Send this case again?". */
function setUp(wantsAnother = false) {
  const server = {
    cases: [] as (Sent & { date_created: number })[],
    losesAnswer: false,
    clock: 1000,
    error: undefined as string | undefined,
  }
  const threadOf = (
    { team_uids, user_uids = [], date_created, ...one }: (typeof server.cases)[0],
    at: number,
  ) => {
    const recipients = [
      ...team_uids.map((team_uid) => ({ team_uid })),
      ...user_uids.map((individual_uid) => ({ team_uid: `of ${individual_uid}`, individual_uid })),
    ]
    return {
      group_uid: `g${at}`,
      date_created,
      last_message_timestamp: date_created,
      cases: recipients.map((recipient) => ({ ...one, ...recipient, case_id: at + 1, state: 'OPEN' })),
    }
  }
  const ask = vi.fn((..._: string[]) => ({ answer: Promise.resolve(wantsAnother) }))
  const tell = vi.fn((_: string) => {})
  const root = {
    /** Of these the page knows. */
    caseThreads: [] as ReturnType<typeof threadOf>[],
    /** All conversations; somebody has just written in another one. */
    get chatThreadGroupsStore() {
      return [{ last_message_timestamp: server.clock - 1 }, ...root.caseThreads]
    },
    async getMyCaseGroups() {
      if (!server.error) root.caseThreads = server.cases.map(threadOf)
      return { error: server.error }
    },
    async teamCreateCase(sent: Sent) {
      server.cases.push({ ...sent, date_created: server.clock++ })
      if (server.losesAnswer) return lostReply()
      return {
        data: [{ group_uid: `g${server.cases.length - 1}`, team_uid: 'icu', case_id: server.cases.length }],
      }
    },
    knownTeam: () => ({ name: 'ICU <b>' }),
    wsApi: async () => ({ data: [] }),
    $prompt: { yesNo: ask },
    $toaster: { error: tell },
  }
  const open = () => useCaseCreation(root as unknown as MainRoot) as (sent: Sent) => Promise<object>
  return { server, ask, tell, open, root }
}

test('a case whose answer was lost is found, and none that was there before is taken for it', async () => {
  const { server, ask, open } = setUp()
  const create = open()
  await create(form)
  server.losesAnswer = true
  expect(await create(form)).toMatchObject({ error: expect.stringContaining('send the case again') })
  server.error = 'Not connected'
  expect(await create(form)).toEqual({ error: 'Not connected' })
  server.error = undefined
  expect(await create(form)).toMatchObject({ data: [{ group_uid: 'g1', team_uid: 'icu', case_id: 2 }] })
  expect(server.cases).toHaveLength(2)

  // It has not arrived at all.
  await create(form)
  server.cases.pop()
  server.losesAnswer = false
  expect(await create(form)).toMatchObject({ data: [{ group_uid: 'g2' }] })
  await create(form)
  expect(server.cases).toHaveLength(4)
  expect(ask).not.toHaveBeenCalled()
})

test.each([false, true])(
  'what may be another case is left to the user, who wants one: %s',
  async (wantsAnother) => {
    const { server, ask, open } = setUp(wantsAnother)
    server.losesAnswer = true
    await open()(form)
    server.losesAnswer = false
    await open()({ ...form, subject: 'Bed: request' })
    expect(ask.mock.lastCall![1]).toContain('<b>Bed request</b> to <b>ICU &lt;b&gt;</b>')
    expect(server.cases).toHaveLength(wantsAnother ? 2 : 1)
    // Whoever did not want another one is asked each time.
    await open()({ ...form, subject: 'Bed: request' })
    expect([ask.mock.calls.length, server.cases.length]).toEqual(wantsAnother ? [1, 3] : [2, 1])
  },
)

test('another case is sent without a question, the same one after a reload with one', async () => {
  const { server, ask, open, root } = setUp()
  server.losesAnswer = true
  await open()(form)
  await open()({ ...form, subject: 'Transfer to ward 5' })
  expect([ask.mock.calls.length, server.cases.length]).toEqual([0, 2])
  // The page is loaded anew.
  nextUser(root as unknown as MainRoot)
  expect(await open()({ ...form, subject: 'Transfer to ward 5' })).toMatchObject({
    data: [{ group_uid: 'g1' }],
  })
  expect([ask.mock.calls.length, server.cases.length]).toEqual([1, 2])
})

test('an older case with the same words is not taken for the lost one, although the list could not be loaded', async () => {
  const { server, open } = setUp()
  const create = open()
  await create(form)
  Object.assign(server, { error: 'Not connected', losesAnswer: true })
  await create(form)
  server.cases.pop()
  Object.assign(server, { error: undefined, losesAnswer: false })
  expect(await create(form)).toMatchObject({ data: [{ group_uid: 'g1' }] })
  expect(server.cases).toHaveLength(2)
})

test('what has just been sent from another tab is sent again only when the user wants that', async () => {
  const { server, ask, open } = setUp()
  server.clock = Date.now()
  await open()(form)
  for (const more of [{ message: 'Now' }, { subject: 'Transfer to ward 5' }, { team_uids: ['hdu'] }])
    await open()({ ...form, ...more })
  expect([ask.mock.calls.length, server.cases.length]).toEqual([1, 3])
  // Nobody is told that it went to a colleague who has not got it.
  expect(await open()({ ...form, user_uids: ['leila'] })).toEqual({ error: 'The case was not sent again' })
})

test('whoever left before a case or its files had gone hears of it, whatever they have sent since', async () => {
  vi.useFakeTimers()
  const page = setUp()
  const never = () => new Promise<never>(() => {})
  page.root.teamCreateCase = never
  for (const subject of ['Blood gas 7.19', 'Transfer to ward 5']) void page.open()({ ...form, subject })
  const photo = { ...form, subject: 'Wound photo' }
  void sendingItsFiles.during(page.root as unknown as MainRoot, photo, never)
  await vi.advanceTimersByTimeAsync(0)

  const { server, tell, open, root } = setUp()
  server.cases.push({ ...photo, date_created: server.clock++ })
  await open()({ ...form, subject: 'Transfer to ward 5', message: 'By 5 pm' })
  const look = async () => {
    for (const { tellOfLeft } of [sendingCase, sendingItsFiles]) await tellOfLeft(root as unknown as MainRoot)
    return tell.mock.calls.map(([text]) => text)
  }
  // Another tab may still be at it.
  expect(await look()).toEqual([])
  await vi.advanceTimersByTimeAsync(1_000_000)
  const told = [
    'Your case <b>Blood gas 7.19</b> was not sent.',
    'Your case <b>Wound photo</b> was sent without its files.',
  ]
  expect([await look(), await look()]).toEqual([told, told])
  vi.useRealTimers()
})
