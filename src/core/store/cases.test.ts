import { watchEffect } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ReplyOf } from '../protocol'
import type { CaseRecord } from '../records/cases'
import { forgetUser } from '../root-mixin'
import { _cases } from './cases'
import { _teams } from './teams'
import { testRoot } from './test-root'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const caseOf = (case_key: string, more: Partial<CaseRecord> = {}): Partial<CaseRecord> => {
  const [team_uid, id] = case_key.split(':')
  return { case_key, team_uid, case_id: Number(id), subject: `Bed ${id}`, state: 'OPEN', ...more }
}

const setUp = (answer?: Parameters<typeof testRoot>[0]['answers']) => {
  const members = {
    userObj: { user_uid: 'amelia', individual_team_uid: 'solo' },
    knownChatThreadGroup: vi.fn(),
  }
  return { ...members, ...testRoot({ slices: [_teams, _cases], answers: answer, members }) }
}

type Reply = ReplyOf<'get-case-objs'>

/** Answers that the test releases one by one, in the order of the requests. */
const byHand = () => {
  const waiting: ((reply: Reply) => void)[] = []
  const ask = () => new Promise<Reply>((resolve) => waiting.push(resolve))
  const answer = async (reply: Reply) => {
    waiting.shift()!(reply)
    await vi.advanceTimersByTimeAsync(0)
  }
  return { ask, answer }
}

describe('looking cases up', () => {
  it('asks once, and again only when the connection comes back', async () => {
    const { root, sentData } = setUp({ 'get-case-objs': { data: [caseOf('icu:1')] } })
    const look = () => root.knownCase(['icu:1', 'pharmacy:9'])
    const [known, gone] = look()
    expect(root.knownCase(undefined)).toMatchObject({ subject: null, labels: [] })
    await vi.advanceTimersByTimeAsync(50)
    look()
    await vi.advanceTimersByTimeAsync(1000)
    expect(sentData('get-case-objs')).toEqual([{ case_keys: ['icu:1', 'pharmacy:9'] }])
    expect([known!._loadState, gone!._loadState]).toEqual(['OK', 'NOT_FOUND'])

    root.trigger('connected')
    await vi.advanceTimersByTimeAsync(50)
    expect(sentData('get-case-objs')[1]).toEqual({ case_keys: ['pharmacy:9'] })
  })

  it('refreshes the cases on the screen with one request after a reconnect', async () => {
    const { root, sentData, push, answers } = setUp()
    root.trigger('connected')
    push('case-push', [caseOf('icu:1'), caseOf('icu:2'), caseOf('icu:3')])
    const shown: unknown[][] = []
    watchEffect(() => shown.push(root.knownCase(['icu:1', 'icu:2']).map((record) => record.state)))
    await vi.advanceTimersByTimeAsync(1000)
    expect(sentData('get-case-objs')).toEqual([])

    answers['get-case-objs'] = { data: [caseOf('icu:1', { state: 'CLOSED' }), caseOf('icu:2')] }
    root.trigger('connected')
    await vi.advanceTimersByTimeAsync(1000)
    expect(sentData('get-case-objs')).toEqual([{ case_keys: ['icu:1', 'icu:2'] }])
    expect(shown.at(-1)).toEqual(['CLOSED', 'OPEN'])
  })

  it('asks for single cases only after the running list request of their team', async () => {
    const { ask, answer } = byHand()
    const { root, sentData } = setUp({ 'get-case-objs': ask })
    void root.getMyTeamCases({ team_uid: 'icu' })
    root.knownCase(['icu:1', 'icu:2', 'pharmacy:3'])
    await vi.advanceTimersByTimeAsync(1000)
    expect(sentData('get-case-objs').slice(1)).toEqual([{ case_keys: ['pharmacy:3'] }])
    await answer({ data: [caseOf('icu:1')] })
    expect(sentData('get-case-objs').slice(2)).toEqual([{ case_keys: ['icu:2'] }])
  })
})

describe('pages of cases', () => {
  it('are given to the list that asked for them', async () => {
    const { ask, answer } = byHand()
    const { root, sent } = setUp({ 'get-case-objs': ask })
    const icu = root.getMyTeamCases({ team_uid: 'icu' })
    const twice = root.getMyTeamCases({ team_uid: 'icu' })
    const pharmacy = root.getMyTeamCases({ team_uid: 'pharmacy' })
    await answer({ data: [caseOf('icu:2'), caseOf('icu:1', { date_created: 7 })], hasMore: true })
    await answer({ error: 'Busy' })

    const page = {
      keys: ['icu:2', 'icu:1'],
      hasMore: true,
      lastLoaded: { case_key: 'icu:1', date_created: 7 },
    }
    expect(await icu).toMatchObject(page)
    expect(await twice).toMatchObject(page)
    expect(await root.getMyTeamCases({ team_uid: 'icu' })).toMatchObject(page)
    expect(await pharmacy).toMatchObject({ keys: [], hasMore: false, error: 'Busy' })
    expect(sent).toHaveLength(2)

    void root.getMyTeamCases({ team_uid: 'pharmacy' })
    void root.getMyTeamCases({ team_uid: 'icu' }, { forceFetch: true })
    expect(sent).toHaveLength(4)
  })

  it('do not overwrite a push that arrives while a long page is stored', async () => {
    const cases = Array.from({ length: 1200 }, (_, id) => caseOf(`icu:${id}`, { claimed_by: null }))
    const { root, push } = setUp({ 'get-case-objs': { data: cases } })
    const loading = root.getMyTeamCases({ team_uid: 'icu' })
    while (!root.casesStore.length) await Promise.resolve()
    push('case-push', caseOf('icu:1100', { claimed_by: 'tom' }))
    await vi.runAllTimersAsync()
    expect((await loading).keys).toHaveLength(1200)
    expect(root.knownCase('icu:1100').claimed_by).toBe('tom')
  })

  it('are not stored any further after the user signs out', async () => {
    const cases = Array.from({ length: 1200 }, (_, id) => caseOf(`icu:${id}`))
    const { root } = setUp({ 'get-case-objs': { data: cases } })
    void root.getMyTeamCases({ team_uid: 'icu' })
    while (!root.casesStore.length) await Promise.resolve()
    forgetUser(root)
    await vi.runAllTimersAsync()
    expect(root.casesStore).toEqual([])
  })
})

describe('case pushes', () => {
  const claimed = { claimed_by: 'amelia', claimed_from_team: 'icu' }

  it('update the lists of the user and the teams', () => {
    const { root, push, knownChatThreadGroup } = setUp()
    const updates: string[] = []
    root.when(root, 'on-case-update', ({ case_key, priority_weight }) =>
      updates.push(`${case_key} ${priority_weight}`),
    )
    const shown = () => ({
      mine: root.myClaimedAndIncomingCases.map((record) => record.case_key),
      toAction: root.toActionCaseKeys,
      icu: root.knownTeam('icu').cases.map((record) => record.case_key),
    })
    const ask = { user_uid: 'amelia', label: 'CASE_MENTION', active: true, date_modified: 1 }
    root.bulkCaseInit(['icu:5'])
    push('case-push', [
      caseOf('icu:1', { ...claimed, group_uid: 'group', priority_weight: 3 }),
      caseOf('icu:2', { actionables: [ask], priority_weight: 1 }),
      caseOf('pharmacy:3', claimed),
      caseOf('solo:4', { state: 'CLOSED' }),
    ])
    expect(updates.slice(0, 2)).toEqual(['icu:1 3', 'icu:2 1'])
    expect(knownChatThreadGroup.mock.calls).toEqual([['group']])
    expect(shown()).toEqual({ mine: ['icu:1', 'solo:4'], toAction: ['icu:2'], icu: ['icu:1', 'icu:2'] })

    push('case-push', { case_key: 'icu:1', deleted: true })
    push('case-push', { case_key: 'icu:2', ...claimed, actionables: [{ ...ask, active: false }] })
    expect(root.knownCase('icu:1')._loadState).toBe('NOT_FOUND')
    expect(shown()).toEqual({ mine: ['icu:2', 'solo:4'], toAction: [], icu: ['icu:2'] })
  })

  it('that were missed are made up for after a reconnect', async () => {
    const { root, push, answers } = setUp()
    push('case-push', [caseOf('icu:1', claimed), caseOf('icu:2', claimed), caseOf('icu:3', claimed)])
    answers['get-case-objs'] = { data: [caseOf('icu:1', { claimed_by: 'tom' }), caseOf('icu:3', claimed)] }
    const heard = vi.fn()
    root.when(root, 'case-changed-hands', ({ case_key, claimed_by }) => heard(case_key, claimed_by))
    root.trigger('connected')
    await vi.advanceTimersByTimeAsync(100)
    expect(root.myClaimedAndIncomingCases.map((record) => record.case_key)).toEqual(['icu:3'])
    expect(root.knownCase('icu:2')._loadState).toBe('NOT_FOUND')
    push('case-push', caseOf('icu:3', { ...claimed, state: 'CLOSED' }))
    push('case-push', caseOf('icu:3', claimed))
    expect(heard.mock.calls).toEqual([
      ['icu:1', 'tom'],
      ['icu:3', 'amelia'],
    ])
  })

  it('do not re-render views of other cases', async () => {
    const { root, push } = setUp()
    push('case-push', [caseOf('icu:1', claimed), caseOf('icu:2')])
    const draw = vi.fn(() => void JSON.stringify(root.myClaimedAndIncomingCases))
    watchEffect(draw)
    push('case-push', [caseOf('icu:1', claimed), caseOf('icu:2', { claimed_by: 'tom' }), caseOf('icu:3')])
    await vi.advanceTimersByTimeAsync(0)
    expect(draw).toHaveBeenCalledTimes(1)
  })
})
