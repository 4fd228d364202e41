/*
 * Runs the team slices on a real Vue root whose socket is scripted, and checks what ends up in the
 * stores and which requests went out. Each test gets a fresh root from setUp, feeds it through
 * push or through answers keyed by request name, and moves the fake clock on wherever requests are
 * delayed or repeated. The answers object is the one the socket reads, so changing it between two
 * steps changes the next reply. Later groups check the payloads of level changes and the
 * conditions that decide what a user may do with a case.
 */
import { nextTick, reactive, watchEffect } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { TeamRecord } from '../protocol/teams'
import type { CaseRecord } from '../records/cases'
import { Cases } from '../records/cases'
import type { TeamMessage } from '../records/messages'
import type { TeamLevel } from '../records/teams'
import { forgetUser } from '../root-mixin'
import { _cases } from './cases'
import { _teamLevels } from './team-levels'
import { _teams } from './teams'
import { testRoot } from './test-root'

// The fake clock has to be in place before setUp creates the root, so that timers started by the
// slices obey the test.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Turns each entry of levels into a member. Without the user's uid among them, teamMutate sets
 * myLevel to null, so the team counts as a stranger's. The name is the uid in capitals: 'icu'
 * becomes 'ICU'.
 */
const team = (team_uid: string, levels: Record<string, TeamLevel> = {}): TeamRecord => ({
  team_uid,
  name: team_uid.toUpperCase(),
  members: Object.entries(levels).map(([user_uid, level]) => ({
    user_uid,
    level,
    last_read: 4,
    mute: false,
  })),
})

/**
 * The filled userObj makes testRoot start connected, so requests need no sign-in first. Fields in
 * user are spread last and override or extend the defaults, for example with is_guest.
 */
const setUp = (answers: Parameters<typeof testRoot>[0]['answers'] = {}, user: object = {}) => {
  const _chatRemoveGroup = vi.fn()
  const userObj = { user_uid: 'amelia', individual_team_uid: 'solo', ...user }
  const members = { userObj, myOrgs: [], userAttr: {}, knownChatThreadGroup: vi.fn(), _chatRemoveGroup }
  return { _chatRemoveGroup, ...testRoot({ slices: [_teams, _teamLevels, _cases], answers, members }) }
}

describe('team records', () => {
  it('hides the cases of a team from a user who leaves it, until they are back', async () => {
    const { root, push, answers } = setUp()
    // pushTeam finds the cases of a team by the start of their key, so this key must begin with
    // 'icu:'.
    const one = { case_key: 'icu:1', team_uid: 'icu', subject: 'Bed 1' }
    push('team-push', team('icu', { amelia: 'MEMBER' }))
    push('case-push', one)
    // Has to be set before the push: losing the active level makes pushTeam reload the team's 'OK'
    // cases, and an empty answer turns them into 'NOT_FOUND'. On the way back it reloads those in
    // 'NOT_FOUND' instead.
    answers['get-case-objs'] = { data: [] }
    push('team-push', team('icu', { amelia: 'REMOVED' }))
    await vi.advanceTimersByTimeAsync(100)
    expect(root.knownCase('icu:1')._loadState).toBe('NOT_FOUND')
    answers['get-case-objs'] = { data: [one] }
    push('team-push', team('icu', { amelia: 'MEMBER' }))
    await vi.advanceTimersByTimeAsync(100)
    expect(root.knownCase('icu:1')._loadState).toBe('OK')
  })

  it('asks once for the teams that a page shows, and not for known or missing ones', async () => {
    const { root, sentData, push } = setUp({ 'get-team-objs': { data: [team('icu'), team('own')] } })
    push('team-push', team('own', { amelia: 'MEMBER_INACTIVE', tom: 'ADMIN' }))
    // 'icu' is listed twice to show that two views of one team cost one request. 'own' is left out
    // of that request because the push made the user a member.
    const look = () => ['own', 'icu', 'gone', 'icu'].map((uid) => root.knownTeam(uid))
    const [own, icu, gone] = look()
    expect(root.knownTeam(null)).toMatchObject({ name: null, members: [] })

    await vi.advanceTimersByTimeAsync(50)
    look()
    // Unlike knownTeam, getKnownTeams does not skip the user's own teams, which explains the
    // second request, for 'own' alone.
    void root.getKnownTeams(['own'], true)
    await vi.advanceTimersByTimeAsync(1000)

    expect(sentData('get-team-objs')).toEqual([['icu', 'gone'], ['own']])
    expect(icu).toMatchObject({ name: 'ICU', _loadState: 'OK' })
    expect(gone!._loadState).toBe('NOT_FOUND')
    // The answer lacks the members, and must not replace the user's own team.
    expect(own).toMatchObject({ myLevel: 'MEMBER_INACTIVE', myActive: false, members: [{}, {}] })
    expect(root.myTeams).toEqual([own])
    // toEqual would accept a copy; toBe proves that both ways lead to the same stored record.
    expect(root.myTeams[0]).toBe(own)
  })

  it('re-renders no view when a reconnect brings nothing new', async () => {
    const teams = [team('icu', { amelia: 'ADMIN' }), team('solo', { amelia: 'ADMIN' })]
    const { root } = setUp({ 'my-teams': { data: teams }, 'team-user-settings': {} })
    // Stringifying reads every field of every team, so the effect depends on all of them and a
    // change to any would run it again.
    const draw = vi.fn(() => void JSON.stringify(root.myTeams))
    const connect = async () => {
      root.trigger('connected')
      await vi.advanceTimersByTimeAsync(100)
    }
    await connect()
    // The effect runs once as it is created, after the first load. The expected count of 1
    // therefore leaves no room for a run caused by the second load.
    watchEffect(draw)
    await connect()
    expect(draw).toHaveBeenCalledTimes(1)
    expect(root.wsReady('my-teams')).toBe(true)
  })

  it('asks for the teams until they arrive or the user signs out, one request at a time', async () => {
    const { root, answers, sentData } = setUp({ 'my-teams': { error: 'Busy' } })
    const asked = () => sentData('my-teams').length
    root.trigger('connected')
    await vi.advanceTimersByTimeAsync(100)
    root.trigger('connected')
    await vi.advanceTimersByTimeAsync(3_600_000)
    // Between 50 and 70 requests in an hour means about one a minute. Had the second 'connected'
    // started a loop of its own, there would be more than 100.
    expect(asked()).toBeGreaterThan(50)
    expect(asked()).toBeLessThan(70)

    answers['my-teams'] = { data: [team('icu', { amelia: 'MEMBER' })] }
    await vi.advanceTimersByTimeAsync(80_000)
    expect(root.myTeams).toHaveLength(1)
    const inAll = asked()
    await vi.advanceTimersByTimeAsync(600_000)
    answers['my-teams'] = { error: 'Busy' }
    root.trigger('connected')
    await vi.advanceTimersByTimeAsync(100)
    forgetUser(root)
    await vi.advanceTimersByTimeAsync(600_000)
    // Success ended the repeats, so the first ten minutes add nothing. The reconnect adds one
    // refused request, and signing out must stop the repeats that would follow it.
    expect(asked()).toBe(inAll + 1)
  })

  it('drops a team that the user was removed from, also while offline', async () => {
    const { root, push } = setUp({ 'my-teams': { data: [team('icu', { amelia: 'MEMBER' })] } })
    const uids = () => root.myTeams.map((one) => one.team_uid)
    push(
      'team-push',
      ['icu', 'respiratory', 'pharmacy'].map((uid) => team(uid, { amelia: 'MEMBER' })),
    )
    // The list of members no longer has amelia, which is how a removal shows here: her level
    // becomes null and myTeams drops the team.
    push('team-push', team('pharmacy', { tom: 'ADMIN' }))
    expect(uids()).toEqual(['icu', 'respiratory'])
    // The answer holds 'icu' alone, so getMyTeams pushes 'respiratory' with an empty list of
    // members, which clears the level in the same way.
    await root.getMyTeams()
    expect(uids()).toEqual(['icu'])
    expect(root._teamIsMember(root.knownTeam('respiratory'))).toBe(false)
  })

  it('keeps what was pushed while an older answer was on its way', async () => {
    const renamed = { ...team('ward', { amelia: 'ADMIN' }), name: 'Ward 7B' }
    let isMuted = false
    const { root, push } = setUp({
      'my-teams': () => {
        const icu = team('icu', { amelia: 'MEMBER' })
        icu.members![0]!.mute = isMuted
        isMuted = true
        // Pushing inside the answer function places the push after the request and before its
        // reply is stored. The reply still has the old name and level of 'ward', and these must
        // lose.
        push('team-push', renamed)
        // This push has no name, so 'icu' still needs one from an answer. The flag is set by then,
        // so a repeated request finds the mute in the list of members and pushes nothing more
        // about it.
        if (!icu.members![0]!.mute) push('team-user-context-push', { team_uid: 'icu', myMute: true })
        return { data: [icu, team('ward', { amelia: 'MEMBER' })] }
      },
    })
    await root.getMyTeams()
    expect(root.knownTeam('icu')).toMatchObject({ name: 'ICU', myMute: true })
    expect(root.knownTeam('ward')).toMatchObject({ name: 'Ward 7B', myLevel: 'ADMIN' })
  })

  it('keeps the latest push about the user over the older list of members', () => {
    const { root, push } = setUp()
    push('team-push', team('icu', { amelia: 'MEMBER' }))
    // Without members in the push, teamMutate keeps the given level and derives myActive from its
    // ending '_INACTIVE'. The name survives because the fields are merged into the stored record.
    push('team-user-context-push', { team_uid: 'icu', myMute: true, myLevel: 'MEMBER_INACTIVE' })
    push('team-user-settings', [{ team_uid: 'icu', notifications: { notify: 'NO' } }])
    expect(root.knownTeam('icu')).toMatchObject({
      name: 'ICU',
      myMute: true,
      myActive: false,
      notifications: { notify: 'NO' },
    })
  })

  it('leaves no gap between messages when the user comes back to a team', async () => {
    const message = (msg_id: number) => ({ team_uid: 'icu', msg_id, body: {} }) as TeamMessage
    const { root, push, answers } = setUp({ 'team-message-history': { data: [message(1), message(2)] } })
    const ids = () => root.teamThreadMessageStore.icu!.map(({ msg_id }) => msg_id)
    push('team-push', { ...team('icu', { amelia: 'MEMBER' }), last_msg_id: 2 })
    root.teamMessages('icu')
    await vi.advanceTimersByTimeAsync(0)
    push('team-push', { ...team('icu', { amelia: 'MEMBER_INACTIVE' }), last_msg_id: 3 })

    // Arrives while the user is inactive. Adding it after message 2 would hide that those from 3
    // to 89 are absent, so the thread stays at [1, 2] until its history is asked for again.
    push('new-team-message', message(90))
    push('team-push', { ...team('icu', { amelia: 'MEMBER' }), last_msg_id: 90 })
    expect(ids()).toEqual([1, 2])
    answers['team-message-history'] = { data: [message(89), message(90)] }
    root.teamMessages('icu')
    await vi.advanceTimersByTimeAsync(0)
    // The new history replaces the old messages; joining them to [1, 2] would leave the same gap.
    expect(ids()).toEqual([89, 90])
  })

  it('gives the team on the screen, and updates the preloaded one after stores were emptied', async () => {
    const { root, app, push } = setUp()
    // The route is reactive so that the change of path below makes the computed activeTeamObj run
    // again.
    const $route = reactive({ path: '/teams/icu', params: { team_uid: 'icu' } as object })
    app.config.globalProperties.$route = $route as never
    expect(root.activeTeamObj?.team_uid).toBe('icu')
    Object.assign($route, { path: '/cases/7', params: {} })
    expect(root.activeTeamObj?.team_uid).toBe('solo')

    root.preloadTeamObj = root.knownTeam('icu')
    // preloadTeamObj now points to a record outside the store. The push must swap it for the
    // stored one with the same uid, or it would never get past loading.
    root.knownTeamsStore = []
    push('team-push', team('icu', { amelia: 'ADMIN' }))
    await nextTick()
    expect(root.preloadTeamObj._loadState).toBe('OK')
  })
})

describe('levels', () => {
  // Maps the uid of a team to amelia's level in it.
  const levels: Record<string, TeamLevel> = {
    admin: 'ADMIN',
    resting: 'MEMBER_INACTIVE',
    asked: 'PENDING_INVITE',
  }
  const withTeams = () => {
    const page = setUp({ 'team-change-level': {} })
    page.push(
      'team-push',
      Object.entries(levels).map(([uid, level]) => team(uid, { amelia: level })),
    )
    // A stored team without amelia, as opposed to 'elsewhere' below, which is not stored: the two
    // give different errors.
    page.push('team-push', team('left', { tom: 'ADMIN' }))
    return page
  }
  type Page = ReturnType<typeof withTeams>['root']

  // A row without its own team_uid is checked against 't'. Resting adds '_INACTIVE' to the level,
  // once only: 'ADMIN' becomes 'ADMIN_INACTIVE', while 'MEMBER_INACTIVE' stays as it is.
  it.each<[string, (root: Page) => Promise<unknown>, object]>([
    [
      'one person',
      (r) => r.teamChangeLevel({ team_uid: 't', user_uid: 'tom', level: 'ADMIN' }),
      { user_uids: ['tom'], level: 'ADMIN' },
    ],
    ['a removal', (r) => r.teamRemoveMember('t', 'tom'), { user_uids: ['tom'], level: 'REMOVED' }],
    ['oneself', (r) => r.teamRequestJoin('t'), { level: 'PENDING_REQUEST' }],
    [
      'resting',
      (r) => r.teamSetActive('admin', false),
      { team_uid: 'admin', user_uids: ['amelia'], level: 'ADMIN_INACTIVE' },
    ],
    [
      'resting twice',
      (r) => r.teamSetActive('resting', false),
      { team_uid: 'resting', user_uids: ['amelia'], level: 'MEMBER_INACTIVE' },
    ],
    [
      'coming back',
      (r) => r.teamSetActive('resting', true),
      { team_uid: 'resting', user_uids: ['amelia'], level: 'MEMBER' },
    ],
  ])('sends %s', async (_, act, payload) => {
    const { root, sentData } = withTeams()
    await act(root)
    expect(sentData('team-change-level')).toEqual([{ team_uid: 't', ...payload }])
  })

  it.each<[string, (root: Page) => Promise<unknown>]>([
    ['Missing parameter', (r) => r.teamRemoveMember('t', undefined as never)],
    ['Missing parameter', (r) => r.teamSendInvite('t', [])],
    ['Missing parameter', (r) => r.teamRequestJoinAccept('', 'tom')],
    ['Team not found', (r) => r.teamSetActive('elsewhere', true)],
    ['Not part of the team', (r) => r.teamSetActive('left', true)],
    ['Current level invalid to set activity level', (r) => r.teamSetActive('asked', true)],
  ])('says "%s" before anything is sent', async (message, act) => {
    const { root, sent } = withTeams()
    expect(await act(root)).toEqual({ error: message })
    // This list has requests of every name, so looking for 'elsewhere' must not have sent one
    // either.
    expect(sent).toEqual([])
  })
})

describe('what may be done with a case', () => {
  const open = { subject: 'Bed 12', state: 'OPEN', team_uid: 'icu', user_uid: 'priya' } as const
  const mine = { ...open, claimed_by: 'amelia', claimed_from_team: 'icu' }
  const closed = { ...mine, state: 'CLOSED' } as const

  // The columns are the title, the fields of the case, the team of the route, the conditions that
  // hold and extra fields of the user. The names must be in alphabetical order because the result
  // is sorted before it is compared.
  it.each<[string, Partial<CaseRecord>, string | undefined, string[], object?]>([
    ['not loaded', {}, 'icu', []],
    ['free', open, 'icu', ['canClaim']],
    ['mine, here', mine, 'icu', ['canAbandon', 'canClose', 'isMyClaimed']],
    ['mine, seen from elsewhere', mine, 'pharmacy', ['canClaim', 'canForceClaim', 'isOtherClaimed']],
    ["a colleague's", { ...mine, claimed_by: 'tom' }, 'icu', ['canClaim', 'canForceClaim']],
    ['sent by me', { ...open, user_uid: 'amelia' }, undefined, ['canClaim', 'canClose', 'isMyCreated']],
    [
      'sent by me, a patient',
      { ...open, user_uid: 'amelia' },
      undefined,
      ['canClaim', 'isMyCreated'],
      { is_patient: true },
    ],
    ['closed', closed, 'icu', ['canReopen', 'isClosed', 'isMyClaimed']],
    ['closed, for a guest', closed, 'icu', ['isClosed', 'isMyClaimed'], { is_guest: true }],
    ["closed, another team's", { ...closed, team_uid: 'pharmacy', claimed_by: null }, 'icu', ['isClosed']],
  ])('%s', (_, record, route, expected, user) => {
    const { root, push } = setUp({}, user)
    push('team-push', [team('icu', { amelia: 'MEMBER' }), team('pharmacy', { amelia: 'MEMBER_INACTIVE' })])
    // Made in a list of its own, so the 'not loaded' row has a record with nothing but its key.
    const caseObj = Cases([]).upsert({ case_key: 'icu:1', ...record })
    const conditions = Object.entries(root.getCaseConditions(caseObj, route))
    expect(
      conditions
        .filter(([, holds]) => holds)
        .map(([name]) => name)
        .sort(),
    ).toEqual(expected)
  })

  it('keeps the conversation about a case if abandoning the case fails', async () => {
    const { root, answers, push, _chatRemoveGroup } = setUp()
    const sent = { ...mine, user_uid: 'amelia', case_key: 'icu:2', group_uid: 'sent' }
    push('case-push', [{ ...mine, case_key: 'icu:1', group_uid: 'received' }, sent])
    // No answer is set yet, so the socket refuses the request and the conversation has to stay.
    await root.teamAbandonCase('icu', 1)
    expect(_chatRemoveGroup).not.toHaveBeenCalled()
    answers['team-abandon-case'] = {}
    await root.teamAbandonCase('icu', 1)
    await root.teamAbandonCase('icu', 2)
    // One call in all: the refused attempt removed nothing, and amelia keeps the conversation of
    // the case that she sent herself.
    expect(_chatRemoveGroup.mock.calls).toEqual([['received']])
  })
})
