import { nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import type { MainRoot } from '@/core/root'
import { atHome, mount } from '@/shared/test-mount'
import LogoutPage from './LogoutPage.vue'

function open(members: object): MainRoot {
  const always = { initPath: '/logout', isDesktop: false, externalUrls: {}, setMetaTitle: () => {} }
  return mount(LogoutPage, {}, { ...always, ...members }, undefined, [atHome]).root
}

test('signs out only after the stored session and the current call are known', async () => {
  history.replaceState({ isAgreed: true }, '')
  const userLogout = vi.fn()
  const root = open({
    isInitialized: false,
    userObj: {},
    wsComplete: [] as string[],
    wsReady: (name: string) => root.wsComplete.includes(name),
    userLogout,
  })
  await nextTick()
  Object.assign(root, { userObj: { token: 'secret' }, isInitialized: true })
  await nextTick()
  expect(userLogout).not.toHaveBeenCalled()
  root.wsComplete = ['calls']
  await vi.waitFor(() => expect(userLogout).toHaveBeenCalledTimes(1))
})

test.each([
  ['a link, and stays', false, [1, 0]],
  ['a link, and leaves', true, [1, 1]],
  ['the menu', undefined, [0, 1]],
])('asks before signing out, except from the menu: %s', async (_, answer, calls) => {
  history.replaceState({ isAgreed: answer === undefined }, '')
  const yesNo = vi.fn(() => ({ answer: Promise.resolve(answer) }))
  const userLogout = vi.fn()
  open({ isInitialized: true, userObj: { token: 'a' }, initPath: '/', $prompt: { yesNo }, userLogout })
  await new Promise((resolve) => setTimeout(resolve))
  expect([yesNo, userLogout].map(({ mock }) => mock.calls.length)).toEqual(calls)
})
