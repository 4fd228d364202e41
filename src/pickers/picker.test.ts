import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Component } from 'vue'
import { reactive } from 'vue'
import type { NetworkQuery } from '@/core/protocol/lookups'
import { modals } from '@/shared/store/modals'
import { mount, unguarded } from '@/shared/test-mount'
import OrgsPicker from './OrgsPicker.vue'
import UserPicker from './UserPicker.vue'

/** Reports that the observed elements have been scrolled into view. */
let seen: () => void
beforeEach(() => {
  seen = () => {}
  vi.useFakeTimers()
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(report: (entries: object[]) => void) {
        const others = seen
        seen = () => (others(), report([{ isIntersecting: true }]))
      }
      observe() {}
      unobserve() {}
      disconnect() {}
    },
  )
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

type Answer = { data?: object[]; nextPage?: boolean; error?: string }

/** Users whose names have not loaded yet. */
const unnamed = reactive(new Set<string>())

/**
 * Opens a picker. Names are equal to the uids; only users whose uid begins with "home" belong to the user's
 * organisation.
 */
async function open(component: Component, props: object, suggested: object[] = []) {
  const asked: { query: NetworkQuery; answer(reply: Answer): Promise<unknown> }[] = []
  const events: [string, unknown?][] = []
  mount(
    component,
    {
      ...props,
      'onUpdate:modelValue': (picked: unknown) => events.push(['picked', picked]),
      onClose: () => events.push(['close']),
    },
    {
      userObj: { user_uid: 'me' },
      isDesktop: true,
      myTeams: [],
      chatThreadGroupsStore: [],
      myContactsStore: [],
      myOrgs: [{ org_uid: 'mine', level: 'ADMIN', members: [] }],
      knownOrg: (org_uid: string) => ({ org_uid, org_name: org_uid, approved: true }),
      knownUser: (user_uid: string) => ({
        user_uid,
        first_name: user_uid,
        fullName: unnamed.has(user_uid) ? '' : user_uid,
        org_uids: user_uid.startsWith('home') ? ['mine'] : ['other'],
      }),
      suggestedEntities: async () => ({ data: suggested }),
      searchNetwork: (query: NetworkQuery) =>
        new Promise((resolve) => {
          const answer = (reply: Answer) => (resolve(reply), vi.advanceTimersByTimeAsync(1))
          asked.push({ query, answer })
        }),
      succeeded: ({ error }: Answer) => !error,
      $router: unguarded,
    },
    undefined,
    [modals],
  )
  await vi.advanceTimersByTimeAsync(10)
  const picker = document.querySelector<HTMLElement>('.picker')!
  return {
    asked,
    events,
    text: () => picker.textContent,
    rows: () => [...picker.querySelectorAll('.result-name')].map((name) => name.textContent),
    async type(value: string) {
      const input = picker.querySelector('input')!
      input.value = value
      input.dispatchEvent(new Event('input'))
      await vi.advanceTimersByTimeAsync(500)
    },
    async press(id: string) {
      picker.querySelector<HTMLElement>(`[data-qe-new="action:${id}"]`)!.click()
      await vi.advanceTimersByTimeAsync(1)
    },
  }
}

const people = (...uids: string[]) => uids.map((user_uid) => ({ user_uid }))
const orgs = (...uids: string[]) => uids.map((org_uid) => ({ org_uid }))

test('a reply to an older text is ignored, and a failure is not shown as "No Results"', async () => {
  const { type, asked, rows, text, press } = await open(UserPicker, { modelValue: [] })
  await type('an')
  await type('ann')
  await asked[1]!.answer({ data: people('ann') })
  await asked[0]!.answer({ data: people('joann') })
  expect(rows()).toEqual(['ann'])

  await type('bob')
  await asked[2]!.answer({ error: 'The connection was lost' })
  expect(rows()).toEqual([])
  expect(text()).not.toContain('No Results')
  await press('retry')
  await asked[3]!.answer({ data: people('bob') })
  expect(rows()).toEqual(['bob'])
})

test('users who are not cached yet appear at once, and can be selected', async () => {
  const { type, asked, press, rows, events } = await open(UserPicker, { modelValue: [] })
  await type('an')
  unnamed.add('ann')
  await asked[0]!.answer({ data: people('ann') })
  expect(rows()).toEqual(['...'])
  await press('user-item|...')
  unnamed.clear()
  await vi.advanceTimersByTimeAsync(1)
  expect(rows()).toEqual(['ann'])
  await press('submit')
  expect(events).toEqual([['picked', ['ann']], ['close']])
})

test('the warning about an external user stays when the user is filtered out of the list', async () => {
  const props = { modelValue: [], interactions: ['chat_create'], warnExternal: true }
  const { type, press, rows, text } = await open(UserPicker, props, people('home-a', 'away-b'))
  const warning = 'Selection includes User from external'
  await press('user-item|home-a')
  expect(text()).not.toContain(warning)
  await press('user-item|away-b')
  await type('home')
  expect(rows()).toEqual(['home-a'])
  expect(text()).toContain(warning)
})

test('the selection is limited to the maximum, and 0 allows no selection', async () => {
  const props = { modelValue: [], interactions: ['chat_create'] }
  const one = await open(UserPicker, { ...props, maxPicks: 1 }, people('a', 'b'))
  for (const uid of ['a', 'b']) await one.press(`user-item|${uid}`)
  expect(one.text()).toContain('limit (1) reached')
  await one.press('submit')
  expect(one.events).toEqual([['picked', ['a']], ['close']])

  const none = await open(UserPicker, { ...props, maxPicks: 0 }, people('a'))
  expect(none.text()).toContain('limit (0) reached')
})

test('further pages are added, and a failed page removes none', async () => {
  const { type, asked, rows, press } = await open(
    OrgsPicker,
    { modelValue: null, interactions: ['x'] },
    orgs('ward a'),
  )
  await type('ward')
  await asked[0]!.answer({ data: orgs('ward a', 'ward b'), nextPage: true })
  seen()
  await asked[1]!.answer({ error: 'The connection was lost' })
  expect(rows()).toEqual(['ward a', 'ward b'])
  await press('retry')
  await asked[2]!.answer({ data: orgs('ward c') })
  expect(rows()).toEqual(['ward a', 'ward b', 'ward c'])
  expect(asked.map(({ query }) => query.page)).toEqual([0, 1, 1])
})

test('a single selection is applied at once; only organisations allow removing it', async () => {
  const props = { modelValue: 'a', autosubmit: true, interactions: ['x'] }
  const org = await open(OrgsPicker, props, orgs('a'))
  await org.press('org-item|a')
  expect(org.events).toEqual([['picked', null], ['close']])

  const user = await open(UserPicker, props, people('a', 'b'))
  await user.press('user-item|a')
  await vi.advanceTimersByTimeAsync(1000)
  expect(user.events).toEqual([])
  await user.press('user-item|b')
  await vi.advanceTimersByTimeAsync(300)
  expect(user.events).toEqual([['picked', 'b'], ['close']])
})
