/*
 * Edits a mounted heading three times through DOM events and checks which edits are submitted.
 */
import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import OverviewEditableHeading from './OverviewEditableHeading.vue'

test('a name is submitted once for each change, when the field is left', async () => {
  const submit = vi.fn()
  // An input outside the document could not take the focus.
  const place = document.body.appendChild(document.createElement('div'))
  createApp({ render: () => h(OverviewEditableHeading, { modelValue: 'Ward 7B', onSubmit: submit }) }).mount(
    place,
  )
  const input = place.querySelector('input')!
  const edit = async (name: string) => {
    input.focus()
    input.value = name
    input.dispatchEvent(new Event('input'))
    input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
    await nextTick()
  }
  // Repeats the given name, and the third edit repeats the submitted one, so only the second is a
  // change.
  await edit('Ward 7B')
  await edit('Ward 8')
  await edit('Ward 8')
  expect(submit.mock.calls).toEqual([['Ward 8']])
})
