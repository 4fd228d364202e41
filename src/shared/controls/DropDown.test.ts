import { nextTick } from 'vue'
import { expect, test } from 'vitest'
import { mount } from '../test-mount'
import type { DropDownItem } from './drop-down'
import DropDown from './DropDown.vue'

const list = (incoming: number): DropDownItem[] => [
  { text: 'All', default: true },
  { text: `Incoming Patients <span data-count-item="${incoming}"></span>`, slug: 'PENDING_' },
  { text: '<span>Incoming</span>', slug: 'incoming' },
]

function setUp(selected: DropDownItem | null) {
  const chosen: unknown[] = []
  const { element, props } = mount(DropDown, {
    modelValue: selected,
    list: list(2),
    'onUpdate:modelValue': (item: DropDownItem | null) => {
      chosen.push(item?.slug ?? null)
      props.modelValue = item
    },
  })
  const press = async (id: string) => {
    element.querySelector<HTMLElement>(`[data-qe-new="${id}"]`)!.click()
    await nextTick()
  }
  return { element, props, chosen, press }
}

test('choosing, and going back to the default item', async () => {
  const { element, chosen, press } = setUp(null)
  const display = () => element.querySelector('[data-qe-new="action:toggle(display)"]')!.textContent
  await press('action:toggle(display)')
  element.querySelector<HTMLElement>('[data-qe-new="item|Incoming"] button')!.click()
  await nextTick()
  expect(display()).toBe('Incoming')
  await press('action:toggle(display)')
  await press('action:toggle(chevron)')
  expect(display()).toBe('Incoming')
  await press('action:clear')
  expect([display(), chosen]).toEqual(['All', ['incoming', null]])
})

test('a new count updates the chosen item, and never replaces it with one of a similar name', async () => {
  const { props, chosen } = setUp(list(2)[1]!)
  props.list = list(3)
  await nextTick()
  expect([chosen, props.modelValue]).toEqual([['PENDING_'], list(3)[1]])

  const tag = setUp(list(2)[2]!)
  tag.props.list = list(3)
  await nextTick()
  expect(tag.chosen).toEqual([])
})
