import { expect, test } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import { useSteadyButtons, useSteadyPresses } from './steady-presses'

test.each([
  [
    useSteadyPresses,
    ['Ward', 'Leila', 'Hana', 'Owen'],
    ['Hana', 'Ward', 'Leila', 'Owen', 'Tom'],
    'Hana,Ward,Leila',
  ],
  [useSteadyButtons, ['Claim'], ['Close', 'Abandon'], 'Close,Abandon'],
])('%o makes elements that have replaced others ignore presses', async (steady, before, after, held) => {
  const names = ref(before)
  const list = document.createElement('ul')
  createApp({
    setup() {
      steady(
        () => list.children,
        () => names.value,
      )
      return () => names.value.map((name) => h('li', { key: name }, name))
    },
  }).mount(list)
  const isHeld = new Set<Element>()
  Element.prototype.animate = function () {
    isHeld.add(this)
    return {} as Animation
  }
  names.value = after
  await nextTick()
  await nextTick()
  expect([...list.children].filter((row) => isHeld.has(row)).map(({ textContent }) => textContent)).toEqual(
    held.split(','),
  )
})
