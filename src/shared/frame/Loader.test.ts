import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { loader } from '../store/loader'
import { mount } from '../test-mount'
import Loader from './Loader.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const open = ($route = { path: '/' }) =>
  mount(Loader, {}, { isMobile: false, $route }, undefined, [loader]).root
const isShown = () => !!document.querySelector('.loader')

test('the loader hides after ten seconds, while the form still waits for its answer', async () => {
  const root = open()
  root.loading('case-create', true)
  await vi.advanceTimersByTimeAsync(1999)
  expect(isShown()).toBe(false)
  await vi.advanceTimersByTimeAsync(1)
  expect(isShown()).toBe(true)
  await vi.advanceTimersByTimeAsync(8000)
  expect([isShown(), root.showLoading, root.isLoading('case-create')]).toEqual([false, false, true])
  root.loading('case-create', false)
  expect(root.isLoading('case-create')).toBe(false)
})

test('the loader does not flicker when the latest work was short', async () => {
  const root = open()
  root.loading('long', true)
  await vi.advanceTimersByTimeAsync(3000)
  root.loading('short', true)
  root.loading('long', false)
  await vi.advanceTimersByTimeAsync(300)
  root.loading('short', false)
  await vi.advanceTimersByTimeAsync(499)
  expect(isShown()).toBe(true)
  await vi.advanceTimersByTimeAsync(1)
  expect(isShown()).toBe(false)
})

test('a change of screen hides the loader, while the form still waits for its answer', async () => {
  const route = reactive({ path: '/patients/harold/handover/new' })
  const root = open(route)
  root.loading('handover', true)
  await vi.advanceTimersByTimeAsync(1000)
  route.path = '/patients/edith'
  await nextTick()
  await vi.advanceTimersByTimeAsync(5000)
  expect([isShown(), root.isLoading('handover')]).toEqual([false, true])
})
