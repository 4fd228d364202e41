/*
 * Runs the loaders against parts that fail a set number of times, and checks when they retry, tell
 * the user or close. Fake timers skip the pauses between attempts.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Component } from 'vue'
import { createApp, defineComponent, h, nextTick, ref } from 'vue'
import { lazy, loadInTheEnd, onMissingPart } from './lazy'

const tell = vi.fn()
onMissingPart(tell)
const Part = defineComponent({ emits: ['close'], render: () => 'here' })

/** Makes a loader that fails this many times first. */
const after = (failures: number) =>
  vi.fn(async () => {
    // The count is shared by all calls of one loader, so each attempt uses up one failure.
    if (failures-- > 0) throw new TypeError('Failed to fetch')
    return Part
  })

/**
 * Mounts the component behind a switch. `listeners` receives the function that turns it off, as a
 * parent closing its dialog would.
 */
function show(Lazy: Component, listeners: (close: () => void) => object = () => ({})) {
  const isOpen = ref(true)
  const place = document.createElement('div')
  createApp(
    () =>
      isOpen.value &&
      h(
        Lazy,
        listeners(() => (isOpen.value = false)),
      ),
  ).mount(place)
  return { isOpen, text: () => place.textContent }
}

beforeEach(() => {
  vi.useFakeTimers()
  tell.mockClear()
})

test('a part that fails once is loaded a moment later, without a message', async () => {
  const { text } = show(lazy(after(1)))
  await vi.advanceTimersByTimeAsync(500)
  expect(text()).toBe('here')
  expect(tell).not.toHaveBeenCalled()
})

test.each(['its listener', 'the given way'])(
  'a dialog that cannot be loaded closes by %s, and opens at the next press',
  async (how) => {
    // Three failures use up all attempts, made at about 0, 500 and 2500 ms, so the fourth call
    // succeeds.
    const load = after(3)
    const close = vi.fn()
    const Lazy = lazy(load, how === 'the given way' ? close : undefined)
    const { isOpen, text } = show(
      Lazy,
      (shut) => (close.mockImplementation(shut), how === 'its listener' ? { onClose: shut } : {}),
    )
    await vi.advanceTimersByTimeAsync(3000)
    expect(isOpen.value).toBe(false)
    expect(tell).toHaveBeenCalledOnce()
    expect(load).toHaveBeenCalledTimes(3)

    // Opening again must call the loader anew; a remembered failure would keep the dialog shut.
    isOpen.value = true
    await nextTick()
    await vi.advanceTimersByTimeAsync(0)
    expect(text()).toBe('here')
  },
)

test('a component that cannot be closed is retried until it loads', async () => {
  const { text } = show(lazy(after(6)))
  // Three quick attempts fail, then three at intervals of 10 seconds. The seventh succeeds after
  // about 42.5 seconds, within the minute.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(text()).toBe('here')
  expect(tell).toHaveBeenCalledOnce()
})

test('a background part is retried until it loads, without a message', async () => {
  const part = loadInTheEnd(after(6))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await part).toBe(Part)
  expect(tell).not.toHaveBeenCalled()
})
