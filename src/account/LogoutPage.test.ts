import { nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import type { MainRoot } from '@/core/root'
import { atHome, mount } from '@/shared/test-mount'
import LogoutPage from './LogoutPage.vue'

test('signs out only when the stored session is there, and the call that would go on', async () => {
  const userLogout = vi.fn()
  const members = {
    isInitialized: false,
    userObj: {},
    wsComplete: [] as string[],
    wsReady: (name: string) => root.wsComplete.includes(name),
    initPath: '/logout',
    isDesktop: false,
    externalUrls: {},
    setMetaTitle: () => {},
    userLogout,
  }
  const { root }: { root: MainRoot } = mount(LogoutPage, {}, members, undefined, [atHome])
  await nextTick()
  Object.assign(root, { userObj: { token: 'secret' }, isInitialized: true })
  await nextTick()
  expect(userLogout).not.toHaveBeenCalled()
  root.wsComplete = ['calls']
  await vi.waitFor(() => expect(userLogout).toHaveBeenCalledTimes(1))
})
