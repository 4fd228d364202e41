/*
 * Runs the shared screen state on a test root, with the app's routes and empty screens. `setUp`
 * supplies the members that the mixins expect from the rest of the root, and its attribute
 * functions write to the local object, so that a test can act and then read the result from the
 * same root. The tests cover the filters, focus mode, pinned conversations and the return to the
 * page last viewed in a list.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { createTestRouter } from '@/app/test-router'
import type { UserAttr } from '@/core/records/own-user'
import type { MainRoot } from '@/core/root'
import { testRoot } from '@/core/store/test-root'
import { emptyUnreads } from '@/core/store/unreads'
import { lastViewedMixin } from './last-viewed'
import { rootUiStateMixin } from './ui-state'

// The browser history outlives a single test, so without this a router could start at the address
// that an earlier test left.
beforeEach(() => history.replaceState(null, '', '/'))

function setUp(members: object = {}) {
  const userAttr: UserAttr = { features: [] }
  const router = createTestRouter()
  const test = testRoot({
    slices: [rootUiStateMixin, lastViewedMixin],
    router,
    members: {
      userObj: { user_uid: 'me', individual_team_uid: 'mine' },
      userAttr,
      unreads: emptyUnreads(),
      unreadIncomingCasesCount: 0,
      buildInfo: { appType: 'web' },
      isDesktop: true,
      isMicrosoftTeams: false,
      onlyKnownPatientTags: [],
      myPatientsSkel: [{ level: 'OWNER' }],
      myChatGroups: [],
      teamLabels: [],
      activeTeamObj: null,
      getTeamCasesUnread: () => [],
      // Both functions change the object before they return their promise. The tests of focus mode
      // rely on this, because a setter cannot be awaited.
      userAttrAdd: async (key: string, value: unknown) => (test.root.userAttr[key] = value),
      userAttrRemove: async (key: string) => delete test.root.userAttr[key],
      pushChatGroup: vi.fn(),
      ...members,
    },
  })
  return { ...test, router }
}

const slugs = (pills: MainRoot['patientFilterSelectList']) => pills.map(({ slug }) => slug)

it('escapes tags and labels in the filters', async () => {
  const nasty = '<img src=x onerror=alert(1)>'
  const { root, router } = setUp({
    onlyKnownPatientTags: [nasty],
    teamLabels: [{ team_uid: 't', labels: [{ label: nasty }, { label: 'gone', in_use: false }] }],
    activeTeamObj: {
      case_categories: [
        { category: nasty, category_uid: 'c' },
        { category: 'Old', category_uid: 'gone', deleted: true },
      ],
    },
  })
  await router.push('/teams/t/cases')
  const pills = [...root.patientFilterSelectList, ...root.teamsCasesFilterSelectList]
  // The markup was given in three places: a patient tag, a team label and a case category. Each
  // must appear once, escaped.
  expect(pills.filter(({ text }) => text.includes('&lt;img'))).toHaveLength(3)
  expect(pills.some(({ text }) => text.includes('<img'))).toBe(false)
  // `gone` is both the label out of use and the uid of the deleted category, so one check covers
  // the two.
  expect(slugs(pills)).not.toContain('gone')
  await router.push('/cases')
  expect(slugs(root.teamsCasesFilterSelectList)).not.toContain(nasty)
})

it('keeps the filter for unread patients while it is used', () => {
  const { root } = setUp()
  root.unreads.patients.unread = ['p']
  const unread = root.patientFilterSelectList.find(({ slug }) => slug === 'UNREAD')!
  root.patientsFilterObj.selectFilter = unread
  // Nobody is unread any more, so only the selection still holds the filter in the list, until the
  // reset drops it.
  root.unreads.patients.unread = []
  expect(slugs(root.patientFilterSelectList)).toContain('UNREAD')
  root.resetPatientsFilterObj()
  expect(slugs(root.patientFilterSelectList)).not.toContain('UNREAD')
})

it('allows focus mode only to users with the feature', () => {
  const { root } = setUp()
  // The setter returns before it writes, because `canFocusMode` is false without the feature.
  root.focusMode = true
  expect(root.userAttr.focusMode).toBeUndefined()
  root.userObj.features = [{ identifier: 'FOCUS_MODE' }]
  root.focusMode = true
  expect(root.focusMode).toBe(true)
  root.focusMode = false
  // Switching off removes the attribute; a stored `false` would fail here.
  expect(root.userAttr).toEqual({ features: [] })
})

it('pins a conversation once and keeps no empty list', async () => {
  const { root } = setUp()
  await root.pinMsgGroup('a')
  // Finds the conversation already pinned and returns without writing.
  await root.pinMsgGroup('a')
  expect(root.userAttr.pinnedMsgGroups).toEqual(['a'])
  await root.unpinMsgGroup('a')
  expect(root.userAttr).toEqual({ features: [] })
})

it('opens a list where it was left, on a desktop', async () => {
  const { root, router } = setUp()
  const visit = async (path: string) => {
    await router.push(path)
    // Gives work that the navigation started time to finish, since the path may still change after
    // `push` resolves.
    await new Promise((resolve) => setTimeout(resolve, 20))
    return router.currentRoute.value.path
  }
  await visit('/messages/a')
  await visit('/patients')
  expect(await visit('/messages')).toBe('/messages/a')
  await visit('/messages/new')
  await visit('/cases')
  root.trigger('tierChange', 'mobile')
  // After the change to mobile the list itself stays open, whereas the desktop visit above led on
  // to `/messages/a`.
  expect(await visit('/messages')).toBe('/messages')
})
