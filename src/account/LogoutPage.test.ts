import { nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { atHome, mount } from '@/shared/test-mount'
import LogoutPage from './LogoutPage.vue'

test('signs out only when the stored session and its connection are there', async () => {
  const userLogout = vi.fn()
  const members = {
    isInitialized: false,
    userObj: {},
    wsConnected: false,
    initPath: '/logout',
    isDesktop: false,
    externalUrls: {},
    setMetaTitle: () => {},
    userLogout,
  }
  const { root } = mount(LogoutPage, {}, members, undefined, [atHome])
  await nextTick()
  Object.assign(root, { userObj: { token: 'secret' }, isInitialized: true })
  await nextTick()
  expect(userLogout).not.toHaveBeenCalled()
  root.wsConnected = true
  await vi.waitFor(() => expect(userLogout).toHaveBeenCalledTimes(1))
})
