/*
 * Runs the dark-mode and window slices on a test root and checks their effects outside it: the
 * class on the page, the stored preference and the browser's theme colour. A watcher applies
 * changed preferences, so the tests await `nextTick` before they look.
 */
import { nextTick } from 'vue'
import { beforeEach, expect, test } from 'vitest'
import { persist } from '@/core/persist'
import { testRoot } from '@/core/store/test-root'
import { windowState } from '@/core/store/window'
import { darkMode } from './dark-mode'

beforeEach(() => {
  localStorage.clear()
  persist.user = null
})

const isDrawnDark = () => document.documentElement.classList.contains('dark-mode')

test('each user gets their own choice back', async () => {
  persist.user = 'amelia'
  persist.user.setItem('darkMode', 'always')
  const members = { isInitialized: false, isMicrosoftTeams: false, unreadNotifyNumber: 0 }
  const { root } = testRoot({ slices: [windowState, darkMode], members })
  const schemes: boolean[] = []
  root.when(root, 'colorScheme', ({ isDark }) => schemes.push(isDark))
  // Switches the user before the event, because the handlers read from `persist.user`. The wait
  // lets the watcher store the preference while that user is still set.
  const signIn = async (uid: string | null) => {
    persist.user = uid
    if (uid) root.trigger('login-success')
    else root.trigger('logout-complete', 'test')
    await nextTick()
  }

  root.trigger('initialized')
  await nextTick()
  expect([isDrawnDark(), persist.user.getItem('darkMode')]).toEqual([true, 'always'])

  await signIn(null)
  await signIn('tom')
  expect(isDrawnDark()).toBe(false)
  await signIn(null)
  await signIn('amelia')
  // `colorScheme` fires only when `isDark` changes, so both sign-outs and the second user add just
  // one false.
  expect([isDrawnDark(), schemes]).toEqual([true, [true, false, true]])

  root.darkModePreference = 'never'
  await nextTick()
  expect(persist.user.getItem('darkMode')).toBe('never')
})

test("the colour of the browser's bars follows the screen size and the colour scheme", async () => {
  document.documentElement.style.setProperty('--js-metaThemeColors', ' #1b367a #000 #fff #010101')
  const members = { isInitialized: true, isMicrosoftTeams: false, unreadNotifyNumber: 0 }
  const { root } = testRoot({ slices: [windowState, darkMode], members })
  const color = () => document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')!.content
  await nextTick()
  const colors = [color()]
  root.darkModePreference = 'always'
  await nextTick()
  colors.push(color())
  root.screenRes = [390, 844]
  await nextTick()
  colors.push(color())
  // Light on desktop takes the first colour, dark on desktop the second, and dark at 390 pixels
  // wide the fourth.
  expect(colors).toEqual(['#1b367a', '#000000', '#010101'])
})
