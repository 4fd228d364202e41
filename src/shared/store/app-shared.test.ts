import { createMemoryHistory, createRouter } from 'vue-router'
import { beforeEach, expect, test, vi } from 'vitest'
import { testRoot } from '@/core/store/test-root'
import { windowState } from '@/core/store/window'
import { appSharedMixin, createSharedMixin } from './app-shared'
import { modals } from './modals'

const uid = '5b3c0f4e-0000-4000-8000-000000000001'
const component = { render: () => null }
const router = createRouter({
  history: createMemoryHistory(),
  routes: [
    { path: '/', component },
    { path: '/messages/:group', component },
    { path: '/contacts/profile/:contact_uid', component },
  ],
})
const { root } = testRoot({
  slices: [windowState, modals, appSharedMixin],
  config: { host: 'https://app.zozi.example' },
  members: { unreadNotifyNumber: 0 },
  router,
})

beforeEach(() => router.push('/'))

test.each([
  ['https://app.zozi.example/messages/7', {}, '/messages/7', null],
  [`https://app.zozi.example/contacts/profile/${uid}`, {}, '/', uid],
  ['https://app.zozi.example/messages/7', { ctrlKey: true }, undefined, null],
  ['https://app.zozi.example.evil.test/messages/7', {}, undefined, null],
])('a press on %s with %o', async (href, keys, path, profile) => {
  root.globalModals.profilePreviewUID = null
  document.body.innerHTML = `<a href="${href}"><b>link</b></a>`
  const click = new MouseEvent('click', { bubbles: true, cancelable: true, ...keys })
  document.querySelector('b')!.dispatchEvent(click)
  await new Promise((resolve) => setTimeout(resolve))
  const stays = click.defaultPrevented
  expect([stays ? root.$route.path : undefined, root.globalModals.profilePreviewUID]).toEqual([path, profile])
})

test('presses are ignored while one screen replaces another, but not on the first screen', async () => {
  const clickGap = vi.fn()
  const pages = createRouter({ history: createMemoryHistory(), routes: router.options.routes })
  testRoot({
    slices: [createSharedMixin(async () => ({ startTools() {} }))],
    members: { clickGap, isMobile: true },
    router: pages,
  })
  await pages.push('/messages/7')
  expect(clickGap).not.toHaveBeenCalled()
  await pages.push('/messages/8')
  await vi.waitFor(() => expect(clickGap).toHaveBeenCalledOnce())
})
