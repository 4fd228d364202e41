import { expect, test } from 'vitest'
import { defineComponent, h, nextTick, ref, useTemplateRef } from 'vue'
import { mount } from '../test-mount'
import { usePressBeside } from './press-beside'

const press = (id: string, ...types: string[]) => {
  const event = { bubbles: true, cancelable: true, composed: true }
  for (const type of types) document.getElementById(id)!.dispatchEvent(new Event(type, event))
}
const mouse = ['pointerdown', 'click']

test.each<[string, () => void, boolean, number, (boolean | string)?]>([
  ['a click beside it also presses what it hits', () => press('beside', ...mouse), false, 1],
  ['a click inside', () => press('inside', ...mouse), true, 0],
  ['the button that opens it', () => press('opener', ...mouse), true, 0],
  [
    'a selection that ends outside',
    () => (press('inside', 'pointerdown'), press('beside', 'click')),
    true,
    1,
  ],
  ['a finger only closes', () => press('beside', 'touchstart'), false, 0],
  ['a finger inside', () => press('inside', 'touchstart'), true, 0],
  ['a finger that is let through', () => press('beside', 'touchstart'), false, 1, true],
  ['a finger that is let through there', () => press('beside', 'touchstart'), false, 1, '#beside'],
  ['a finger that is let through elsewhere', () => press('beside', 'touchstart'), false, 0, '#elsewhere'],
])('%s', async (_, act, staysOpen, pressed, letsFingersThrough) => {
  const isOpen = ref(true)
  let presses = 0
  const count = () => presses++
  const page = defineComponent(() => {
    const area = useTemplateRef<Element>('area')
    usePressBeside(area, isOpen, () => (isOpen.value = false), { except: '#opener', letsFingersThrough })
    return () => [
      h('button', { id: 'opener' }),
      h('button', { id: 'beside', onClick: count, onTouchstart: count }),
      h('div', { ref: 'area' }, h('button', { id: 'inside' })),
    ]
  })
  mount(page, {})
  act()
  await nextTick()
  expect([isOpen.value, presses]).toEqual([staysOpen, pressed])
})
