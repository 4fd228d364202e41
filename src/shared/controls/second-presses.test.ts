import { expect, test, vi } from 'vitest'
import { tameSecondPresses } from './second-presses'

tameSecondPresses()

const [claim, abandon, words] = ['button', 'button', 'p'].map((name) => document.createElement(name))
let now = 0

/** Whether somebody who presses here reaches what is there. */
function press(there: Element, after: number, x = 100) {
  now += after
  document.elementFromPoint = () => there
  const isBlocked = () => !!document.documentElement.style.getPropertyValue('--js-no-pointer')
  const event = new PointerEvent('pointerdown', { clientX: x, clientY: 100, isPrimary: true, bubbles: true })
  Object.defineProperty(event, 'timeStamp', { value: now })
  document.body.dispatchEvent(event)
  return !isBlocked()
}

test.each([
  ['the same button again', claim!, claim!, 300, 100, true],
  ['what has taken its place', claim!, abandon!, 600, 105, false],
  ['what has come where nothing was', words!, abandon!, 300, 100, false],
  ['that later', claim!, abandon!, 800, 100, true],
  ['what stands elsewhere', claim!, abandon!, 300, 160, true],
])('a second press takes %s', (_, first, second, after, x, isTaken) => {
  vi.useFakeTimers()
  press(first, 10_000)
  expect(press(second, after, x)).toBe(isTaken)
  vi.runAllTimers()
  vi.useRealTimers()
})
