import { beforeEach, expect, test, vi } from 'vitest'
import { nextUser } from '@/core/per-root'
import { persist } from '@/core/persist'
import type { MainRoot } from '@/core/root'
import { lostReply } from '@/core/socket/messages'
import { useCaseCreation } from './case-creation'

beforeEach(() => {
  localStorage.clear()
  persist.user = 'amelia'
})

const form = { subject: 'Bed request', message: null as string | null, team_uids: ['icu'] }

/** A server that may lose its answer, and a user who answers "Send this case again?". */
function setUp(wantsAnother = false) {
  const server = {
    cases: [] as (typeof form)[],
    losesAnswer: false,
    clock: 1000,
    error: undefined as string | undefined,
  }
  const threadOf = ({ team_uids, ...one }: typeof form, at: number) => ({
    group_uid: `g${at}`,
    date_created: server.clock + at,
    cases: team_uids.map((team_uid) => ({ ...one, team_uid, case_id: at + 1, state: 'OPEN' })),
  })
  const ask = vi.fn((..._: string[]) => ({ answer: Promise.resolve(wantsAnother) }))
  const root = {
    caseThreads: [] as ReturnType<typeof threadOf>[],
    async getMyCaseGroups() {
      if (!server.error) root.caseThreads = server.cases.map(threadOf)
      return { error: server.error }
    },
    async teamCreateCase(sent: typeof form) {
      server.cases.push({ ...sent })
      if (server.losesAnswer) return lostReply()
      return {
        data: [{ group_uid: `g${server.cases.length - 1}`, team_uid: 'icu', case_id: server.cases.length }],
      }
    },
    knownTeam: () => ({ name: 'ICU <b>' }),
    $prompt: { yesNo: ask },
  }
  const open = () => useCaseCreation(root as unknown as MainRoot) as (sent: typeof form) => Promise<object>
  return { server, ask, open, root }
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

test('what has just been sent from another tab is sent again only when the user wants that', async () => {
  const { server, ask, open } = setUp()
  server.clock = Date.now()
  await open()(form)
  for (const more of [{ message: 'Now' }, { subject: 'Transfer to ward 5' }, { team_uids: ['hdu'] }])
    await open()({ ...form, ...more })
  expect([ask.mock.calls.length, server.cases.length]).toEqual([1, 3])
})
