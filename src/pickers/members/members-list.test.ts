import { nextTick, reactive } from 'vue'
import { expect, it, vi } from 'vitest'
import { mount } from '@/shared/test-mount'
import type { LevelFilter, MemberSort } from './members-list'
import { useMembersList } from './members-list'

const later = Date.now() + 3_600_000

/** The names describe the status of the users. */
const people = [
  ['off', 'MEMBER', {}],
  ['gone', 'MEMBER', { deactivated: true }],
  ['busy', 'ADMIN', { online: true, online_status: { type: 'BUSY' } }],
  ['Quiet', 'MEMBER', { online: true, pause_notifications_timestamp: later }],
  ['away', 'ADMIN_INACTIVE', { online: true, online_status: { type: 'AWAY' } }],
  ['here', 'PENDING_INVITE', { online: true }],
  ['zoe', 'PENDING_REQUEST', {}],
] as const

async function open(members = people.map(([user_uid, level]) => ({ user_uid, level: level as string }))) {
  const store = reactive(
    people.map(([user_uid, , more]) => ({
      user_uid,
      first_name: user_uid as string,
      last_name: 'Lee',
      ...more,
    })),
  )
  const shownMembers = reactive({ members })
  let list!: ReturnType<typeof useMembersList>
  let answer = () => {}
  const getKnownUsers = vi.fn(() => new Promise<boolean>((resolve) => (answer = () => resolve(true))))
  const Screen = { setup: () => ((list = useMembersList(() => shownMembers.members)), () => null) }
  mount(Screen, {}, { knownUserStore: store, userObj: {}, userSettings: {}, config: {}, getKnownUsers })
  return { list, store, shownMembers, answer: () => answer() }
}

it.each<[level: LevelFilter, sort: MemberSort, text: string, shown: string]>([
  [null, 'ALPHABETICAL', '', 'zoe away busy gone here off Quiet'],
  [null, 'STATUS', '', 'here away busy Quiet off zoe gone'],
  ['ADMIN', 'ALPHABETICAL', '', 'busy'],
  ['PENDING', 'ALPHABETICAL', '', 'zoe here'],
  [null, 'ALPHABETICAL', 'lee qui', 'Quiet'],
])('shows of level %s, sorted by %s, with "%s": %s', async (level, sort, text, shown) => {
  const { list } = await open()
  list.filterLevel.value = level
  list.sortByOption.value = sort
  list.filtersConfig.value = { searchText: text }
  expect(list.shown.value.map(({ user_uid }) => user_uid).join(' ')).toBe(shown)
})

it('updates when names, levels or members change', async () => {
  const { list, store, shownMembers } = await open()
  const first = () => list.shown.value[0]?.user_uid
  expect(first()).toBe('zoe')
  shownMembers.members = shownMembers.members.map((member) =>
    member.user_uid === 'zoe' ? { ...member, level: 'MEMBER' } : member,
  )
  expect(first()).toBe('away')
  store[0]!.first_name = 'Aaron'
  expect(first()).toBe('off')
  shownMembers.members = shownMembers.members.slice(1)
  expect(first()).toBe('away')
})

it('shows rows only after their names have loaded', async () => {
  const { list, store, shownMembers, answer } = await open([])
  store[0]!.first_name = ''
  shownMembers.members = [
    { user_uid: 'gone', level: 'MEMBER' },
    { user_uid: 'off', level: 'MEMBER' },
  ]
  await nextTick()
  expect([list.isLoading.value, list.shown.value]).toEqual([true, []])
  store[0]!.first_name = 'Aaron'
  answer()
  await vi.waitFor(() => expect(list.isLoading.value).toBe(false))
  expect(list.shown.value.map(({ user_uid }) => user_uid)).toEqual(['off', 'gone'])
})
