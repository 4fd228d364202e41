import { nextTick } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { persist } from '@/core/persist'
import { wait } from '@/core/wait'
import { mount } from '../test-mount'
import LocationsList from './LocationsList.vue'
import OverviewTemplate from './OverviewTemplate.vue'
import ProfileDetail from './ProfileDetail.vue'

vi.stubGlobal('fetch', async () => new Response(null, { status: 404 }))

const amelia = '00000000-0000-4000-8000-00000000000a'
const tom = '00000000-0000-4000-8000-00000000000b'

async function drawProfile(uid: string, record: object = {}, profile: object = {}, members: object = {}) {
  const known = { user_uid: uid, first_name: 'Tom', fullName: 'Tom Aldridge', org_positions: [], ...record }
  const mounted = mount(
    ProfileDetail,
    { userUid: uid },
    {
      wsConnected: true,
      userObj: { user_uid: amelia, email: 'amelia@zozi.example' },
      userSettings: {},
      globalModals: {},
      myContactsStore: [tom],
      knownUser: () => known,
      getContact: async () => ({ data: { user_uid: uid, ...profile } }),
      ...members,
    },
  )
  await wait()
  const actions = () =>
    [...mounted.element.querySelectorAll('button')].map((button) => button.dataset.qeNew?.split(':')[1])
  return { ...mounted, actions, text: () => mounted.element.textContent!.replace(/\s+/g, ' ') }
}

test.each<[string, string, object, string[]]>([
  ['oneself', amelia, {}, ['change-image', 'deactivate', 'toggle-show-more']],
  ['a contact', tom, {}, ['message', 'remove-connection', 'report-user', 'toggle-show-more']],
  ['a guest', tom, { is_guest: true }, ['report-user(guest)']],
  ['a deactivated user', tom, { deactivated: true }, []],
])('what can be done about %s', async (_, uid, record, expected) => {
  const { actions, text } = await drawProfile(uid, record)
  expect(actions()).toEqual(expected)
  expect(text().includes('amelia@')).toBe(uid === amelia)
})

test('a long text about a user is cut until the viewer expands it', async () => {
  const about = 'x'.repeat(150)
  const { element, text } = await drawProfile(tom, {}, { about, country: 'AU' })
  expect(text()).toContain('Australia')
  expect(text()).toContain(`${'x'.repeat(90)}... `)
  element.querySelector<HTMLElement>('[data-qe-new="action:toggle-show-more"]')!.click()
  await nextTick()
  expect(text()).toContain(about)
})

beforeEach(() => (persist.user = 'amelia'))

test.each([
  [false, 'c'],
  [true, 'e'],
])('a card is stored while its state is not the initial one (collapsed: %s)', async (initCollapsed, list) => {
  const draw = () => mount(OverviewTemplate, { collapsible: 'messages', initCollapsed }).element
  const isFolded = (card: Element) => !!card.querySelector('.overview--collapsed')
  const card = draw()
  const toggle = card.querySelector('button')!
  expect(isFolded(card)).toBe(initCollapsed)
  toggle.click()
  expect(persist.user.getItem('overviewStore')).toMatchObject({ [list]: ['messages'] })
  expect(isFolded(draw())).toBe(!initCollapsed)
  toggle.click()
  expect(persist.user.getItem('overviewStore')).toBeNull()
})

test.each([
  [7, '2 more locations'],
  [6, '1 more location'],
  [5, ''],
])('five of %i locations are shown', (count, more) => {
  const locations = Array.from({ length: count }, (_, index) => ({ label: `Ward ${index}` }))
  const { element } = mount(LocationsList, { locations, limit: 5 })
  expect(element.querySelectorAll('li')).toHaveLength(5)
  expect(element.querySelector('button')?.textContent?.trim() ?? '').toBe(more)
})
