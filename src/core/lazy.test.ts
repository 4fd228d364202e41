import { beforeEach, expect, test, vi } from 'vitest'
import type { Component } from 'vue'
import { createApp, defineComponent, h, nextTick, ref } from 'vue'
import { lazy, loadInTheEnd, onMissingPart } from './lazy'

const tell = vi.fn()
onMissingPart(tell)
const Part = defineComponent({ emits: ['close'], render: () => 'here' })

/** Loads the part after so many failures. */
const after = (failures: number) =>
  vi.fn(async () => {
    if (failures-- > 0) throw new TypeError('Failed to fetch')
    return Part
  })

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

test('a part that fails once is there a moment later, and nobody hears of it', async () => {
  const { text } = show(lazy(after(1)))
  await vi.advanceTimersByTimeAsync(500)
  expect(text()).toBe('here')
  expect(tell).not.toHaveBeenCalled()
})

test.each(['its listener', 'the given way'])(
  'a dialog that does not come closes by %s, and opens at the next press',
  async (how) => {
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

    isOpen.value = true
    await nextTick()
    await vi.advanceTimersByTimeAsync(0)
    expect(text()).toBe('here')
  },
)

test('what belongs to the page comes as soon as it can', async () => {
  const { text } = show(lazy(after(6)))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(text()).toBe('here')
  expect(tell).toHaveBeenCalledOnce()
})

test('what works unseen comes as soon as it can, and nobody hears of it', async () => {
  const part = loadInTheEnd(after(6))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await part).toBe(Part)
  expect(tell).not.toHaveBeenCalled()
})
