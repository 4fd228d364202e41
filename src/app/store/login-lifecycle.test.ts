/*
 * Tests where the user ends up after signing in, being refused and signing out. Each test opens a
 * page with a real router and a root made of a few mixins, fires the event that the server's
 * answer would cause, and waits for the address to change. The server calls are mocks, so the
 * tests can also check what would have been stored or removed.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { createTestRouter } from '@/app/test-router'
import type { UserAttr } from '@/core/records/own-user'
import type { MainRoot } from '@/core/root'
import { lostReply } from '@/core/socket/messages'
import { testRoot } from '@/core/store/test-root'
import { lastViewedMixin } from './last-viewed'
import { loginLifecycleMixin } from './login-lifecycle'
import { rootUiStateMixin } from './ui-state'

interface Options {
  userObj?: object
  userAttr?: Partial<UserAttr>
  regoComplete?: boolean
  /** The server's answer about the organisation. */
  org?: object
}

async function openPage(initPath: string, { userObj, userAttr, regoComplete = true, org }: Options = {}) {
  // The origin is put in front because an address such as //patients/p would otherwise be read as
  // a host name.
  history.replaceState(null, '', location.origin + initPath)
  const router = createTestRouter()
  // A reply without `error` counts as stored.
  const userAttrAdd = vi.fn(async () => ({}))
  const userAttrRemove = vi.fn()
  const questions: string[] = []
  const $prompt = {
    // The path is recorded at the moment of the question, which lets a test prove that the
    // navigation came first.
    ok: (title: string) => questions.push(`${title} on ${router.currentRoute.value.path}`),
    yesNo: (title: string) => {
      $prompt.ok(title)
      return { yes: () => ({ no: () => {} }) }
    },
  }
  // This slice comes first so that `initPath` and `$prompt` exist before the hooks of the other
  // slices run.
  const boot = {
    beforeCreate(this: MainRoot) {
      Object.assign(this, { initPath, $prompt })
    },
  }
  const test = testRoot({
    slices: [boot, rootUiStateMixin, lastViewedMixin, loginLifecycleMixin],
    answers: { 'org-get': { data: { org_uid: 'o', allow_direct_registration: true } } as never },
    router,
    members: {
      userObj: { user_uid: 'me', token: 'secret', approved: true, ...userObj },
      userAttr: { features: [], ...userAttr },
      regoComplete,
      buildInfo: { appType: 'web' },
      ready: false,
      isDesktop: true,
      isMicrosoftTeams: false,
      userAttrAdd,
      userAttrRemove,
      // By default the organisation accepts registrations. An answer of `{ data: {} }` lacks the
      // permission, which sends the user to /account/profile instead of /orgs/o.
      orgGet: async () => org ?? { data: { allow_direct_registration: true } },
      askNotificationPermission: vi.fn(),
      setMetaFavicon: vi.fn(),
      setMetaTitle: vi.fn(),
    },
  })
  // The first navigation must be finished, because the landing path depends on the name of the
  // current route.
  await router.isReady()
  const shownPath = () => router.currentRoute.value.fullPath
  return { ...test, router, questions, userAttrAdd, userAttrRemove, shownPath }
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // This global outlives a test and would change the landing path of the next one.
  globalThis.newRegistration = undefined
})

const unfinished = { regoComplete: false }
/**
 * A saved path beats the opened one: with /cases saved, /patients/p leads to /cases and nothing
 * new is stored. A saved public page such as /logout does not count and is replaced by
 * /account/profile.
 */
const saved = (path: string) => ({ ...unfinished, userAttr: { regoInitData: { path } } })

describe('after signing in', () => {
  it.each<[opened: string, landing: string, setUp?: string, options?: Options]>([
    ['/', '/messages'],
    ['/patients/p?tab=2#top', '/patients/p?tab=2#top'],
    ['//patients/p', '/patients/p'],
    ['/reset-password/code', '/reset-password/code'],
    ['/register', '/messages'],
    // These pages stay open, or lead on themselves.
    ['/confirm-email/code', '/confirm-email/code'],
    ['/logout', '/logout'],
    ['/orgs/o/register', '/orgs/o'],
    ['/orgs/o/register', '/account/profile', undefined, { org: { data: {} } }],
    // If the answer is lost, the registration link counts as valid.
    ['/orgs/o/register', '/orgs/o', undefined, { org: lostReply() }],
    ['/', '/messages', '/account/profile', unfinished],
    ['/patients/p', '/patients/p', '/patients/p', { userObj: { approved: false } }],
    ['/patients/p', '/cases', undefined, saved('/cases')],
    ['/', '/messages', '/account/profile', saved('/logout')],
  ])('a page opened at %s shows %s', async (opened, landing, setUp, options) => {
    const { root, shownPath, userAttrAdd } = await openPage(opened, options)
    root.trigger('login-success')
    // The page is rendered only after the redirect.
    await vi.waitFor(() => expect(root.ready).toBe(true))
    // The full path is compared, so a lost query or hash would fail the test.
    expect(shownPath()).toBe(landing)
    // Without a `setUp` value nothing may be stored. Otherwise there must be exactly one call,
    // holding the path and no other key.
    expect(userAttrAdd.mock.calls).toEqual(setUp ? [['regoInitData', { path: setUp }]] : [])
  })

  it('does not restore a public page that was left for signing in', async () => {
    const { root, router, shownPath } = await openPage('/confirm-email/code')
    // The public page is left before the sign-in, yet `initPath` still names it. The test shows
    // that it is not reopened.
    await router.push('/')
    root.trigger('login-success')
    await vi.waitFor(() => expect(shownPath()).toBe('/messages'))
  })

  it('changes the features only after the server has sent the current ones', async () => {
    const { root, userAttrRemove } = await openPage('/', { userAttr: { features: ['new-rego-flow'] } })
    root.trigger('login-success')
    expect(userAttrRemove).not.toHaveBeenCalled()
    root.trigger('user-obj-ready')
    // The mock leaves the feature in place, so the single removal shows that a repeated event does
    // not remove it twice.
    root.trigger('user-obj-ready')
    expect(userAttrRemove.mock.calls).toEqual([['feature', 'new-rego-flow']])
  })
})

it.each<[reply: object, asked: string[]]>([
  [{ error: 'Wrong password' }, []],
  [{ data: { deactivated: true } }, ['Reactivate Account? on /']],
  [{ data: { deactivated: true, deleted: true } }, ['Unable to login on /']],
])('goes to the sign-in page before it explains the refusal %o', async (reply, asked) => {
  // Starting on another page than / makes the expected move to / visible.
  const { root, questions, shownPath } = await openPage('/external-login')
  root.trigger('login-failure', reply)
  await vi.waitFor(() => expect(shownPath()).toBe('/'))
  // The question may follow the navigation by one tick. For the wrong password, this also gives an
  // unwanted question time to appear.
  await nextTick()
  expect(questions).toEqual(asked)
})

it('forgets the page of the previous user after a sign-out', async () => {
  const { root, shownPath } = await openPage('/patients/p')
  root.trigger('logout-complete', 'test')
  await vi.waitFor(() => expect(shownPath()).toBe('/'))
  // The opened path would otherwise decide where the next user lands; / leads to the usual start
  // page.
  expect(root.initPath).toBe('/')
})
