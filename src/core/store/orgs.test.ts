import { nextTick, watch } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { OrgRecord, PostRecord } from '../protocol/orgs'
import type { OrgLevel } from '../records/orgs'
import { _orgPatients } from './org-patients'
import { _orgPosts } from './org-posts'
import { _orgs } from './orgs'
import { testRoot } from './test-root'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const setUp = (answers: Parameters<typeof testRoot>[0]['answers'] = {}) =>
  testRoot({
    slices: [_orgs, _orgPosts, _orgPatients],
    answers,
    members: { userObj: { user_uid: 'amelia', email: 'amelia@ward.example' } },
  })

const org = (level: OrgLevel | null, more: Partial<OrgRecord> = {}): OrgRecord => ({
  org_uid: 'harbourside',
  org_name: 'Harbourside',
  members: level ? [{ user_uid: 'amelia', level, date_joined: 100 }] : [],
  ...more,
})

const post = (post_id: number, more: Partial<PostRecord> = {}): PostRecord => ({
  post_id,
  org_uid: 'harbourside',
  date_posted: post_id,
  ...more,
})

describe('membership', () => {
  it.each<[string, OrgRecord, OrgLevel | undefined, single: boolean]>([
    ['a member', org('MEMBER'), 'MEMBER', true],
    ['a follower', org(null, { isFollower: true }), 'FOLLOWER', true],
    ['a removed member who follows', org('REMOVED', { isFollower: true }), 'FOLLOWER', true],
    ['a removed member', org('REMOVED'), 'REMOVED', false],
    ['a stranger', org(null), undefined, false],
    ['a member of a deleted organisation', org('MEMBER', { deleted: true }), undefined, false],
  ])('%s', (_, pushed, level, single) => {
    const { root, push } = setUp()
    push('org-push', pushed)
    expect(root.myOrgs[0]?.level).toBe(level)
    expect(!!root.singleOrg).toBe(single)
  })

  it('trusts a push about the user more than the older list of members', () => {
    const { root, push } = setUp()
    push('org-push', org('MEMBER'))
    push('org-user-context-push', { org_uid: 'harbourside', level: 'ADMIN' })
    push('org-user-context-push', { org_uid: 'harbourside', isFollower: true })
    expect(root.myOrgs[0]).toMatchObject({ level: 'ADMIN', isFollower: true, org_name: 'Harbourside' })
  })

  it.each([
    ['MEMBER', '@ward.example', true],
    ['MEMBER', '@other.example, @ward.example', true],
    ['MEMBER', '@ward.example.com', false],
    [null, '@ward.example', false],
  ] as const)('level %s and the domains "%s": pre-approved %s', (level, approve_domains, expected) => {
    const { root, push } = setUp()
    push('org-push', org(level, { isFollower: true, approve_domains }))
    expect(root.hasOrgWithEmailDomain).toBe(expected)
  })

  it('sends uids as lists, and nothing if organisations or users are missing', async () => {
    const { root, sent } = setUp()
    for (const reply of [
      root.orgChangeLevel({ org_uids: [], level: 'MEMBER' }),
      root.orgSendInvite('harbourside', []),
      root.orgRemoveMember('harbourside', ''),
      root.orgRequestJoinAccept('harbourside', ''),
    ])
      expect(await reply).toEqual({ error: 'Missing parameter' })
    expect(sent).toEqual([])

    await root.orgChangeLevel({ org_uids: 'harbourside', user_uid: 'tom', level: 'MEMBER' })
    await root.orgRequestJoin('harbourside')
    expect(sent.map(({ data }) => data)).toEqual([
      { org_uids: ['harbourside'], user_uids: ['tom'], level: 'MEMBER' },
      { org_uids: ['harbourside'], level: 'PENDING_REQUEST' },
    ])
  })
})

describe('news', () => {
  it('counts unread posts since joining for a member, and all public ones for a follower', () => {
    const { root, push } = setUp()
    const posts = [
      post(50, { public: true }),
      post(150),
      post(160, { hasRead: true }),
      post(170, { state: 'REMOVED' }),
      post(180),
    ]
    push('org-push', org('MEMBER'))
    push('org-post-push', posts)
    expect(root.myOrgs[0]!.unreadPosts).toBe(2)
    push('org-post-user-context-push', { org_uid: 'harbourside', post_id: 150, hasRead: true })
    push('org-post-user-context-push', { org_uid: 'harbourside', post_id: 3, hasRead: true })
    expect(root.myOrgs[0]).toMatchObject({ unreadPosts: 1, posts: { length: 5 } })
    push('org-push', org(null, { isFollower: true }))
    expect(root.myOrgs[0]).toMatchObject({ unreadPosts: 1, posts: [{ post_id: 50 }] })
  })

  /** Each step is a pushed post, or a loaded page of posts, older than `before` if that is given. */
  it.each<[string, steps: { page?: number[]; before?: number; push?: number }[], oldest: number]>([
    ['older pages go on', [{ page: [9, 8] }, { page: [7, 6], before: 8 }], 6],
    ['a pushed old post is no page', [{ page: [9, 8] }, { push: 2 }], 8],
    ['new posts that touch the known ones', [{ page: [9, 8] }, { page: [11, 10, 9] }], 8],
    ['a gap after a lost connection', [{ page: [5, 4] }, { push: 9 }, { page: [9, 8] }], 8],
    ['a late older page behind a gap', [{ page: [5, 4] }, { page: [9, 8] }, { page: [3], before: 4 }], 8],
  ])('knows how far back the posts are complete: %s', async (_, steps, oldest) => {
    const { root, push, answers } = setUp()
    push('org-push', org('MEMBER'))
    for (const { page, before, push: pushed } of steps) {
      if (pushed) push('org-post-push', post(pushed))
      answers['org-posts'] = { data: page?.map((id) => post(id)) }
      if (page) await root.getOrgPosts('harbourside', before)
    }
    expect(root.knownOrg('harbourside')._postRun?.oldest).toBe(oldest)
  })

  it('removes posts that were withdrawn while offline, and no others', async () => {
    const { root, push, answers } = setUp({ 'org-posts': { data: [post(8), post(6), post(5)] } })
    push('org-push', org('MEMBER'))
    push('org-post-push', [post(9), post(8), post(7), post(2)])
    const loading = root.getOrgPosts('harbourside')
    push('org-post-push', post(10))
    await loading
    const ids = () => root.knownOrg('harbourside').posts.map(({ post_id }) => post_id)
    expect(ids().sort((a, b) => a - b)).toEqual([2, 5, 6, 8, 10])
    answers['org-posts'] = { data: [] }
    await root.getOrgPosts('harbourside', 5)
    expect(ids()).not.toContain(2)
  })
})

describe('on connection', () => {
  it('loads the organisations, then their news, and triggers no watcher if nothing changed', async () => {
    const { root, sent } = setUp({ 'my-orgs': { data: [org('MEMBER')] }, 'org-posts': { data: [post(150)] } })
    root.trigger('connected')
    await vi.advanceTimersByTimeAsync(100)
    expect(sent.map(({ name }) => name)).toEqual(['my-orgs', 'org-posts'])
    expect(root.myOrgs[0]!.unreadPosts).toBe(1)

    const redraw = vi.fn()
    watch(() => root.myOrgs, redraw, { deep: true })
    root.trigger('connected')
    await vi.advanceTimersByTimeAsync(100)
    await nextTick()
    expect(redraw).not.toHaveBeenCalled()
  })

  it('removes a post that was withdrawn while offline, even if it was the only one', async () => {
    const { root, push } = setUp({ 'my-orgs': { data: [org('MEMBER')] }, 'org-posts': { data: [] } })
    push('org-push', org('MEMBER'))
    push('org-post-push', post(150))
    root.trigger('connected')
    await vi.advanceTimersByTimeAsync(100)
    expect(root.myOrgs).toMatchObject([{ posts: [], unreadPosts: 0 }])
  })

  it('removes the organisation if the user was removed from it while offline', async () => {
    const { root, push } = setUp({ 'my-orgs': { data: [] }, 'org-get': { data: [org('REMOVED')] } })
    push('org-push', org('ADMIN'))
    root.trigger('connected')
    await vi.advanceTimersByTimeAsync(100)
    expect(root.singleOrg).toBeNull()
  })
})

describe('the patients of an organisation', () => {
  const row = (patient_uid: string, date_edited = 0) => ({ patient_uid, date_edited })
  const uids = (rows: { patient_uid: string }[]) => rows.map(({ patient_uid }) => patient_uid)

  it('shows the page of the latest request, newest first', async () => {
    const answer: ((rows: ReturnType<typeof row>[]) => void)[] = []
    const { root } = setUp({
      'org-patients': () =>
        new Promise((resolve) => answer.push((data) => resolve({ data, total: data.length }))),
    })
    const loads = ['f', 'fi'].map((name) => root.getOrgPatients('harbourside', { filters: { name } }))
    answer[1]!([row('walter', 1), row('harold', 2)])
    answer[0]!([row('ines')])
    await Promise.all(loads)
    expect(uids(root.orgPatients('harbourside'))).toEqual(['harold', 'walter'])
    expect(root.orgPatientsCount('harbourside')).toBe(2)
  })

  it('asks again for a refused page on the next connection, not on each render', async () => {
    const { root, answers, sentData } = setUp()
    const draw = async () => {
      const rows = root.knownOrgPatients('harbourside', { offset: 0 })
      await vi.advanceTimersByTimeAsync(100)
      return uids(rows)
    }
    await draw()
    await draw()
    expect(sentData('org-patients')).toHaveLength(1)

    answers['org-patients'] = { data: [row('harold')], total: 1 }
    root.trigger('connected')
    await vi.advanceTimersByTimeAsync(100)
    expect(await draw()).toEqual(['harold'])

    await root.getOrgPatients('harbourside', { offset: 20 })
    await draw()
    expect(sentData('org-patients').map(({ opts }) => opts.offset)).toEqual([0, 0, 20, 0])
  })
})
