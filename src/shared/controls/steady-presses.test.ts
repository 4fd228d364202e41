import { expect, test } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import { useSteadyButtons, useSteadyPresses } from './steady-presses'

test.each([
  ['a list in which rows move', useSteadyPresses, ['Ward', 'Leila'], ['Leila', 'Ward'], ['UL']],
  ['nothing when rows follow at the end', useSteadyPresses, ['Ward'], ['Ward', 'Leila'], []],
  ['buttons that replace others', useSteadyButtons, ['Claim'], ['Close', 'Abandon'], ['LI', 'LI']],
  ['no button that stays the same', useSteadyButtons, ['Claim'], ['Claim'], []],
])('blocks presses on %s', async (_, steady, before, after, held) => {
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
  const blocked: string[] = []
  Element.prototype.animate = function () {
    blocked.push(this.nodeName)
    return {} as Animation
  }
  names.value = after
  await nextTick()
  await nextTick()
  expect(blocked).toEqual(held)
})
