import { beforeEach, expect, test } from 'vitest'
import { tameHeldKeys } from './held-keys'

tameHeldKeys()
const press = (key: string, place: EventTarget = window, repeat = false) =>
  place.dispatchEvent(new KeyboardEvent('keydown', { key, repeat, bubbles: true, cancelable: true }))
beforeEach(() => void press('Tab'))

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
    press(key, place, at > 0)
  }
  expect(presses).toBe(times)
})

test('a second Enter means what the first did, unless another key came between', () => {
  const [claim, yes, message] = ['button', 'button', 'textarea'].map((name) =>
    document.body.appendChild(document.createElement(name)),
  )
  const isTaken = (place?: Element) => press('Enter', place)
  expect([isTaken(claim), isTaken(yes), isTaken(claim)]).toEqual([true, false, true])
  claim!.textContent = 'Abandon'
  expect(isTaken(claim)).toBe(false)
  press('Tab')
  expect(isTaken(claim)).toBe(true)
  window.dispatchEvent(new KeyboardEvent('keyup'))
  window.dispatchEvent(new InputEvent('input'))
  expect(isTaken(yes)).toBe(true)

  // The first chooses a colleague, the next would send.
  message!.setAttribute('aria-activedescendant', 'tom')
  press('a')
  expect(isTaken(message)).toBe(true)
  message!.removeAttribute('aria-activedescendant')
  expect([isTaken(message), press(' ', message)]).toEqual([false, true])
})

test('who writes on while a question takes the focus does not answer it', () => {
  const yes = document.body.appendChild(document.createElement('button'))
  const keys = ['4', '9', '1', ' ', 'Enter', 'Tab', 'Enter']
  expect(keys.map((key) => press(key, yes))).toEqual([true, true, true, false, false, true, true])
})

test('whoever ends a message with a colleague sends it soon after choosing them', async () => {
  const message = document.body.appendChild(document.createElement('textarea'))
  message.setAttribute('aria-activedescendant', 'tom')
  press('Enter', message)
  message.removeAttribute('aria-activedescendant')
  await new Promise((resolve) => setTimeout(resolve, 350))
  expect(press('Enter', message)).toBe(true)
})
