import { expect, test } from 'vitest'
import { tameHeldKeys } from './held-keys'

tameHeldKeys()

test.each([
  ['Enter', 'button', 'button', 1],
  ['Enter', 'input', 'input', 1],
  ['Enter', 'textarea', 'textarea', 3],
  ['Enter', 'button', 'textarea', 1],
  [' ', 'input', 'input', 3],
  [' ', 'input', 'button', 1],
  ['Escape', 'textarea', 'textarea', 1],
  ['Backspace', 'input', 'textarea', 3],
])('“%s” that is held in a %s, and then in a %s, is pressed %i times', (key, first, then, times) => {
  const places = [first, then, then].map((name) => document.body.appendChild(document.createElement(name)))
  if (first === then) places.fill(places[0]!)
  let presses = 0
  for (const [at, place] of places.entries()) {
    place.onkeydown = () => presses++
    place.dispatchEvent(
      new KeyboardEvent('keydown', { key, repeat: at > 0, bubbles: true, cancelable: true }),
    )
  }
  expect(presses).toBe(times)
})
