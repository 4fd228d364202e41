import { nextTick } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mount } from '@/shared/test-mount'
import type { TimedPermission } from './TimedDisplay.vue'
import TimedDisplay from './TimedDisplay.vue'

beforeEach(() => void vi.useFakeTimers({ now: 100_000 }))
afterEach(() => void vi.useRealTimers())

const show = (permission: TimedPermission | boolean) =>
  mount(TimedDisplay, { permission }, {}, { default: () => 'Delete' })

test.each([
  ['a minute', { time: 100_000, max: 60_000, min: 5000 }, 60_000],
  ['at least 5 seconds', { time: 42_000, max: 60_000, min: 5000 }, 5000],
])('a permission for %s', async (_, permission, duration) => {
  const { element } = show(permission)
  await vi.advanceTimersByTimeAsync(duration - 100)
  expect(element.textContent).toBe('Delete')
  await vi.advanceTimersByTimeAsync(100)
  expect(element.textContent).toBe('')
})

test('an expired permission shows nothing, and one that becomes permanent stays', async () => {
  const { element, props } = show({ time: 10_000, max: 60_000, min: 5000 })
  expect(element.textContent).toBe('')
  props.permission = { max: 1000 }
  await nextTick()
  expect(element.querySelector('.timed-display__loader')).not.toBeNull()
  props.permission = true
  await vi.advanceTimersByTimeAsync(5000)
  expect(element.textContent).toBe('Delete')
  expect(element.querySelector('.timed-display__loader')).toBeNull()
})
