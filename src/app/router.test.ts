/*
 * Checks transitions, list positions and copied views by driving a test router through pairs of
 * addresses, and checks going back without a history. Fake timers make the delayed removal of the
 * copies observable.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createTestRouter } from './test-router'

beforeEach(() => {
  vi.useFakeTimers()
  // The tests share one browser history. A null state also removes the record of a previous entry,
  // which `back` looks at.
  history.replaceState(null, '', '/')
  document.body.innerHTML = `
    <div class="layout__list-panel"></div>
    <div class="layout__default-route"></div>`
})

afterEach(() => {
  vi.useRealTimers()
  document.documentElement.className = ''
})

const clones = () =>
  [...document.querySelectorAll('[class*="--clone"]')].map((clone) => clone.className.split(' ')[0])

it.each([
  ['/', '/messages', undefined, true],
  ['/messages', '/patients', 'up', true],
  ['/messages/a', '/messages', undefined, 'enter', 'layout__default-route'],
  ['/messages', '/messages/a', undefined, false],
  ['/messages', '/teams/t/chat', undefined, false, 'layout__list-panel'],
  ['/messages/a', '/cases/a', 'fwd', false],
  ['/messages/a', '/teams/t/chat', 'up', false],
  ['/register', '/?transition=bwd', 'bwd', false],
])('from %s to %s: transition %s, list position %s', async (from, to, transition, listPosition, clone?) => {
  // Views are copied only under this class, so it must be set before the navigations.
  document.documentElement.className = 'is-mobile'
  const router = createTestRouter()
  await router.push(from)
  await vi.advanceTimersByTimeAsync(1000)
  await router.push(to)
  const { meta, fullPath } = router.currentRoute.value
  expect([fullPath, meta.transition, meta.listPosition]).toEqual([to.split('?')[0], transition, listPosition])
  // The clock has not moved since the navigation, so a copy is still in the page. The next second
  // removes it.
  expect(clones()).toEqual(clone ? [clone] : [])
  await vi.advanceTimersByTimeAsync(1000)
  expect(clones()).toEqual([])
})

it('goes to the given page when there is none to go back to', async () => {
  const router = createTestRouter()
  await router.replace('/messages/a')
  await router.back('/messages', 'replace')
  expect(router.currentRoute.value.path).toBe('/messages')
})
