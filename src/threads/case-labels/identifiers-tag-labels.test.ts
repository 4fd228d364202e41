import { h, nextTick } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mount } from '@/shared/test-mount'
import IdentifiersTagLabels from './IdentifiersTagLabels.vue'
import { usePhoneVisibility } from './phone-visibility'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const phone = (number: string) => ({
  label: 'Mobile',
  type: 'phone:Guest Phone',
  value: { code: 'AU', number },
})

test('phone numbers are masked until the user presses one, then shown for a minute', async () => {
  const identifiers = [
    { label: 'Name', type: 'name', value: { first_name: 'Edith', last_name: '' } },
    { value: 'has no label' },
    phone('0491570157'),
    phone('000'),
    phone(''),
  ]
  const Screen = {
    setup() {
      usePhoneVisibility()
      return () => h(IdentifiersTagLabels, { identifiers, errors: [{ idx: 3 }] })
    },
  }
  const opened = vi.fn()
  const { element } = mount(Screen, {})
  element.addEventListener('click', opened)
  const chips = () => [...element.querySelectorAll('.tag-label')].map((chip) => chip.textContent)
  const press = async () => {
    element.querySelector<HTMLElement>('button')!.click()
    await nextTick()
  }
  const masked = ['NameFirst Name Edith Last Name ', 'Mobile•••••••157', 'Mobile000', 'Mobile']
  expect(chips()).toEqual(masked)
  expect(element.querySelector('.URGENT')!.textContent).toBe('Mobile000')

  await press()
  expect(chips()[1]).toBe('Mobile0491570157')
  expect(opened).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(59_999)
  expect(chips()[1]).toBe('Mobile0491570157')
  await vi.advanceTimersByTimeAsync(1)
  expect(chips()).toEqual(masked)
})
