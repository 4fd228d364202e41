import { beforeEach, describe, expect, it, vi } from 'vitest'
import { createTestRouter } from '@/app/test-router'
import { rootUiStateMixin } from '@/app/store/ui-state'
import type { TeamLevel } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { _cases } from '@/core/store/cases'
import { _orgs } from '@/core/store/orgs'
import { _teams } from '@/core/store/teams'
import { testRoot } from '@/core/store/test-root'
import { installRouteGuards } from '.'

const token = { user_uid: 'me', token: 'secret' }

interface Options {
  userObj?: object
  members?: object
}

function setUp({ userObj = token, members = {} }: Options = {}) {
  const router = createTestRouter()
  const guarded = {
    created(this: MainRoot) {
      Object.assign(this, { $prompt: { dismiss: vi.fn() } })
      installRouteGuards(router, this)
    },
  }
  const buildInfo = { isProdHost: false, isPhoneWebApp: false }
  const test = testRoot({
    slices: [_orgs, _teams, _cases, rootUiStateMixin, guarded],
    answers: { 'team-labels': { data: [] } },
    router,
    members: {
      userObj,
      buildInfo,
      userAttr: {},
      isInitialized: true,
      isDesktop: true,
      isMicrosoftTeams: false,
      myContacts: [],
      myContactGroups: [],
      shrinkActiveCall: vi.fn(),
      isAdmin: (levels: string) => levels.includes('SALES'),
      ...members,
    },
  })
  const open = async (path: string) => {
    await router.push(path)
    return router.currentRoute.value.path
  }
  return { ...test, router, open }
}

beforeEach(() => {
  history.replaceState(null, '', '/')
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

it.each<[path: string, shown: string, options?: Options]>([
  ['/', '/messages'],
  ['/no/such/page', '/messages'],
  ['/teams', '/messages'],
  ['/teams', '/teams', { members: { isDesktop: false } }],
  ['/d/wizard', '/d/wizard'],
  ['/d/wizard', '/messages', { members: { buildInfo: { isProdHost: true } } }],
  ['/d', '/messages', { members: { buildInfo: { isProdHost: true } } }],
  ['/messages', '/app-store', { members: { buildInfo: { isPhoneWebApp: true } } }],
  ['/confirm-email/1', '/confirm-email/1', { members: { buildInfo: { isPhoneWebApp: true } } }],
  ['/messages', '/', { userObj: {} }],
  ['/register', '/register', { userObj: {} }],
  // The session is not restored yet, so the guard does not know whether the user may see the page.
  ['/messages', '/messages', { userObj: {}, members: { isInitialized: false } }],
  ['/', '/messages', { userObj: {}, members: { isInitialized: false, lastLogin: { userObj: token } } }],
  ['/?code=1', '/', { userObj: {}, members: { isInitialized: false, lastLogin: { userObj: token } } }],
  ['/contacts/me', '/account/profile'],
  ['/profile', '/account/profile'],
  ['/contacts/tom', '/profile/tom'],
  ['/zozi-admin/billing-support', '/zozi-admin/billing-support'],
  ['/zozi-admin/manage-users', '/messages'],
])('leads from %s to %s', async (path, shown, options) => {
  const { open } = setUp(options)
  expect(await open(path)).toBe(shown)
})

it('keeps a console page that is opened directly until the levels of the user are known', async () => {
  const isAdmin = () => !!root.userObj.auths?.length
  const { root, router, open } = setUp({ members: { isInitialized: false, isAdmin } })
  await open('/zozi-admin')
  root.isInitialized = true
  // Restoring the session opens the page once more.
  await router.replace({ path: '/zozi-admin', force: true })
  expect(router.currentRoute.value.path).toBe('/zozi-admin')
  Object.assign(root, { userObj: { ...token, auths: [] } })
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe('/messages'))
})

it('leaves the console when the user loses the staff levels', async () => {
  const { root, router, open } = setUp({ members: { isAdmin: () => !!root.userObj.auths?.length } })
  Object.assign(root, { userObj: { ...token, auths: ['ADMIN'] } })
  expect(await open('/zozi-admin/manage-users')).toBe('/zozi-admin/manage-users')
  Object.assign(root, { userObj: { ...token, auths: [] } })
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe('/messages'))
})

describe('a team', () => {
  const enter = async (page: string, level: TeamLevel | undefined, orgLevel?: 'MEMBER', members?: object) => {
    const test = setUp({ members })
    const myself = (myLevel: string | undefined) => (myLevel ? [{ user_uid: 'me', level: myLevel }] : [])
    const org = { org_uid: 'org', org_name: 'Harbourside', members: myself(orgLevel) }
    test.push('org-push', org as never)
    test.push('team-push', { team_uid: 't', name: 'ICU', org_uid: 'org', members: myself(level) } as never)
    return { ...test, shown: await test.open(`/teams/t${page}`) }
  }

  it.each<[page: string, level: TeamLevel | undefined, orgLevel: 'MEMBER' | undefined, shown: string]>([
    ['', 'MEMBER', undefined, '/chat'],
    ['/files', 'MEMBER', undefined, '/files'],
    ['/settings', 'MEMBER', undefined, '/chat'],
    ['/settings/guests', 'ADMIN', undefined, '/settings/guests'],
    ['/chat', 'ADMIN_INACTIVE', undefined, '/people'],
    ['/chat', 'REMOVED', undefined, ''],
    ['/chat', 'REMOVED', 'MEMBER', '/people'],
    ['/people', 'PENDING_REQUEST', undefined, ''],
    ['/people', undefined, 'MEMBER', '/people'],
  ])('at "%s", opened by %s (in the organisation: %s), shows "%s"', async (page, level, orgLevel, shown) => {
    expect((await enter(page, level, orgLevel)).shown).toBe(`/teams/t${shown}`)
  })

  it('is left when the user is removed from it', async () => {
    const { push, router } = await enter('/chat', 'MEMBER')
    push('team-push', { team_uid: 't', members: [{ user_uid: 'me', level: 'REMOVED' }] } as never)
    await vi.waitFor(() => expect(router.currentRoute.value.path).toBe('/teams/t'))
  })

  it('opens without its record when that does not arrive', async () => {
    vi.useFakeTimers()
    const { root, open } = setUp()
    const opened = open('/teams/late/files')
    await vi.advanceTimersByTimeAsync(500)
    expect(await opened).toBe('/teams/late/files')
    expect(root.preloadTeamObj).toMatchObject({ team_uid: 'late' })
    vi.useRealTimers()
  })
})

it('opens only those sections of an organisation that the user may see', async () => {
  const { push, open, router } = setUp()
  const level = (level: string) =>
    push('org-push', {
      org_uid: 'o',
      org_name: 'Harbourside',
      members: [{ user_uid: 'me', level }],
      org_patients_count: 0,
    } as never)
  level('ADMIN')
  expect(await open('/orgs/o')).toBe('/orgs/o/feed')
  expect(await open('/orgs/o/patients')).toBe('/orgs/o/feed')
  expect(await open('/orgs/o/settings')).toBe('/orgs/o/settings')
  level('MEMBER')
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe('/orgs/o/feed'))
  expect(await open('/orgs/o/teams')).toBe('/orgs/o/teams')
})
