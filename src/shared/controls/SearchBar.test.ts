import { nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { mount } from '../test-mount'
import SearchBar from './SearchBar.vue'

test('a search keeps the space between two words while the parent passes its text back', async () => {
  vi.useFakeTimers()
  const reported: unknown[] = []
  const { element, props } = mount(SearchBar, {
    modelValue: '' as string | undefined,
    'onUpdate:modelValue': (text?: string) => {
      reported.push(text)
      props.modelValue = text
    },
  })
  const input = element.querySelector('input')!
  const type = async (text: string) => {
    input.value = text
    input.dispatchEvent(new Event('input'))
    await nextTick()
  }
  await type('lo')
  await type('low ')
  await vi.advanceTimersByTimeAsync(500)
  expect([reported, input.value]).toEqual([['low'], 'low '])
  await type('low potassium')
  await vi.advanceTimersByTimeAsync(500)
  expect(reported).toEqual(['low', 'low potassium'])

  props.modelValue = ''
  await nextTick()
  expect(input.value).toBe('')
  vi.useRealTimers()
})
