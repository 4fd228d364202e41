import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { mount } from '@/shared/test-mount'
import DropZone from './DropZone.vue'

test.each([
  [[], false, true],
  [['identifiers'], false, false],
  [['upload'], true, true],
])('with the dialogs %j open, its own: %s, it takes files: %s', async (openModals, isOpen, takes) => {
  mount(DropZone, { isOpen }, { openModals })
  document.dispatchEvent(Object.assign(new Event('dragenter'), { dataTransfer: { types: ['Files'] } }))
  await nextTick()
  expect(document.querySelector('#drop-zone')!.classList.contains('is-over')).toBe(takes)
})
