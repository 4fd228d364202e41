import { afterEach, expect, test, vi } from 'vitest'
import type { ScrollBoxHandle } from './scroll-box'
import { mount } from '../test-mount'
import ScrollBox from './ScrollBox.vue'

function setUp(type: 'chat' | '') {
  let box!: ScrollBoxHandle
  const { element } = mount(ScrollBox, {
    type,
    ref: (made: unknown) => made && (box = made as ScrollBoxHandle),
  })
  const scroller = element.querySelector('.sb__scroll')!
  const look = (scrollTop: number, scrollHeight = 1000) => {
    Object.defineProperties(scroller, {
      clientHeight: { configurable: true, value: 400 },
      scrollHeight: { configurable: true, value: scrollHeight },
      scrollTop: { configurable: true, value: scrollTop },
    })
    box.updateData({ type: 'resize' })
    return [box.atTop, box.atBottom]
  }
  return { box, look, scrollTo: vi.spyOn(scroller, 'scrollTo').mockImplementation(() => {}) }
}

afterEach(() => void vi.useRealTimers())

test('a box is at the top or the bottom within a small tolerance', () => {
  const chat = setUp('chat')
  expect([-19, -21, -594, -595].map((position) => chat.look(position))).toEqual([
    [false, true],
    [false, false],
    [false, false],
    [true, false],
  ])
  expect(chat.look(0, 400)).toEqual([true, true])
  const list = setUp('')
  expect([0, 6, 579, 580].map((position) => list.look(position))).toEqual([
    [true, false],
    [false, false],
    [false, false],
    [false, true],
  ])
})

test('a position beyond the end is the end', () => {
  const { box, look, scrollTo } = setUp('')
  look(0)
  box.scrollTo(9_999_999)
  expect(scrollTo.mock.lastCall).toMatchObject([{ top: 600, behavior: 'smooth' }])
})

test('a locked box scrolls when its content stops changing, and also when nothing changes', () => {
  vi.useFakeTimers()
  const { box, look, scrollTo } = setUp('chat')
  box.scrollTo('bottom', { lock: true, wait: 50 })
  for (let message = 0; message < 10; message++) {
    vi.advanceTimersByTime(40)
    look(0, 1000 + message)
  }
  expect([box.lockScroll, scrollTo.mock.calls.length]).toEqual([true, 0])
  vi.advanceTimersByTime(50)
  expect([box.lockScroll, scrollTo.mock.calls.length]).toEqual([false, 1])

  box.scrollTo(null, { lock: true })
  box.scrollTo(null, { wait: true })
  expect(box.lockScroll).toBe(true)
  vi.advanceTimersByTime(100)
  expect(box.lockScroll).toBe(false)
})

test('a long scroll ends at the element, also if the browser has guessed sizes on the way', () => {
  vi.useFakeTimers()
  const { box, look, scrollTo } = setUp('')
  look(0, 90_000)
  const target = document.createElement('p')
  const tops = [50_000, 300]
  vi.spyOn(target, 'getBoundingClientRect').mockImplementation(() => new DOMRect(0, tops.shift()))
  box.scrollTo(target)
  vi.advanceTimersByTime(100)
  expect(scrollTo.mock.calls).toMatchObject([
    [{ top: 50_000, behavior: 'instant' }],
    [{ top: 300, behavior: 'smooth' }],
  ])
})
