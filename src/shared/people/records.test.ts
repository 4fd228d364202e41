import { nextTick, reactive } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mount } from '../test-mount'
import FormatTime from '../controls/FormatTime.vue'
import KnownTeam from './KnownTeam.vue'
import KnownUser from './KnownUser.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('names follow their records and are never read as markup', async () => {
  const people: Record<string, object> = reactive({
    leila: { user_uid: 'leila', first_name: 'Leila', fullName: 'Leila <b>Rahimi</b>' },
    owen: { user_uid: 'owen', first_name: '' },
  })
  const { element } = mount(
    KnownUser,
    { uid: ['leila', 'owen'] },
    { knownUser: (uid: string) => people[uid], myContactsStore: [] },
  )
  expect(element.textContent).toBe('Leila <b>Rahimi</b>, ...')
  Object.assign(people.owen!, { first_name: 'Owen', fullName: 'Owen Pritchard' })
  await nextTick()
  expect(element.textContent).toBe('Leila <b>Rahimi</b>, Owen Pritchard')
})

test('a relative time is refreshed right after the full minute', async () => {
  vi.setSystemTime(new Date(2026, 2, 17, 12, 0, 30))
  const { element } = mount(FormatTime, { timestamp: new Date(2026, 2, 17, 12) })
  expect(element.textContent).toBe('just now')
  await vi.advanceTimersByTimeAsync(30_009)
  expect(element.textContent).toBe('just now')
  await vi.advanceTimersByTimeAsync(1)
  expect(element.textContent).toBe('12:00 PM')
})

test.each([
  ['MEMBER', 'someone', '/teams/team/case/7'],
  [null, 'me', '/cases/group'],
  [null, 'someone', undefined],
])('where a case opens for %s when %s created it', (myLevel, creator, path) => {
  const shown = vi.fn()
  mount(
    KnownTeam,
    { uid: 'team:7' },
    {
      userObj: { user_uid: 'me' },
      knownTeam: () => ({ team_uid: 'team', case_prefix: 'ABC', myLevel }),
      knownCase: () => ({ case_id: 7, team_uid: 'team', user_uid: creator, group_uid: 'group' }),
    },
    { default: shown },
  )
  expect(shown.mock.lastCall![0].team).toMatchObject({ caseDisplay: 'ABC0007' })
  expect(shown.mock.lastCall![0].team.casePath).toBe(path)
})
