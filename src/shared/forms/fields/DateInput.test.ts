import { nextTick } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import { useI18nActions } from '@/core/region'
import { mount } from '../../test-mount'
import DateInput from './DateInput.vue'

const { setRegion } = useI18nActions({ host: 'http://localhost:6001', buildInfo: {} } as never)
afterEach(() => setRegion('AU'))

/** Mounts the field with a parent that stores the emitted value. */
function setUp(given: object = {}) {
  const { props, element } = mount(DateInput, {
    modelValue: null as string | null,
    incompleteValue: 'Incomplete',
    'onUpdate:modelValue': (date: string | null) => (props.modelValue = date),
    ...given,
  })

  async function press(key: string) {
    const field = document.activeElement as HTMLInputElement
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    field.dispatchEvent(event)
    if (event.defaultPrevented || key === 'Backspace') return nextTick()
    if (key === 'Tab') return (field.nextElementSibling as HTMLElement | null)?.focus()
    // Replaces the selected text.
    field.setRangeText(key, field.selectionStart!, field.selectionEnd!, 'end')
    field.dispatchEvent(new InputEvent('input', { inputType: 'insertText' }))
    await nextTick()
  }
  async function type(keys: string) {
    element.querySelector('input')!.focus()
    for (const key of keys) await press(key === '\t' ? 'Tab' : key)
    ;(document.activeElement as HTMLElement).blur()
    await nextTick()
    return props.modelValue
  }
  return { type, props, element }
}

test.each([
  ['5/3/1985', '1985-03-05'],
  ['5 3 1985', '1985-03-05'],
  ['05031985', '1985-03-05'],
  ['05\t03\t1985', '1985-03-05'],
  ['5\t3\t1985', '1985-03-05'],
  ['29022020', '2020-02-29'],
  ['29022021', 'Incomplete'],
  ['010185', '1985-01-01'],
  ['010122', '2022-01-01'],
  ['01012019', '2019-01-01'],
  ['0101198', 'Incomplete'],
  ['0113/1985', 'Incomplete'],
  ['12/25/1950', 'Incomplete'],
  ['45/12/1950', 'Incomplete'],
  ['5', 'Incomplete'],
])('typing %s gives %s', async (keys, date) => {
  vi.useFakeTimers({ now: new Date(2026, 5, 1), toFake: ['Date'] })
  expect(await setUp().type(keys)).toBe(date)
})

test.each<[keys: string, given: object, date: string]>([
  ['251226', { time: 'past' }, '1926-12-25'],
  ['241226', { time: 'past' }, '2026-12-24'],
  ['251226', { rangeType: 'age' }, '1926-12-25'],
  ['251226', {}, '2026-12-25'],
  ['050127', {}, '1927-01-05'],
  ['050127', { time: 'future' }, '2027-01-05'],
  ['25122026', { time: 'past' }, 'Incomplete'],
])('on Christmas Eve, %s with %o is %s', async (keys, given, date) => {
  vi.useFakeTimers({ now: new Date(2026, 11, 24), toFake: ['Date'] })
  expect(await setUp(given).type(keys)).toBe(date)
})

test('the century of a short year is updated when the day is corrected', async () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 24), toFake: ['Date'] })
  const { type, props, element } = setUp({ time: 'past' })
  expect(await type('201226')).toBe('2026-12-20')
  const day = element.querySelector('input')!
  for (const [text, date] of [
    ['28', '1926-12-28'],
    ['24', '2026-12-24'],
  ] as const) {
    day.value = text
    day.dispatchEvent(new InputEvent('input', { inputType: 'insertText' }))
    await nextTick()
    expect(props.modelValue).toBe(date)
  }
})

test('a date can be typed over, also if its month is too short for the new day', async () => {
  const { type, props, element } = setUp({ modelValue: '1947-06-12' })
  expect(await type('31071950')).toBe('1950-07-31')
  expect(await type('31021950')).toBe('Incomplete')
  expect(element.textContent).toContain('Feb 1950 has 28 days')
  expect(props.modelValue).toBe('Incomplete')
})

test('in the US the month comes first, and a date keeps its day in every time zone', async () => {
  await setRegion('US')
  const { type, props, element } = setUp({ format: 'date-compact' })
  expect(await type('25/12/1950')).toBe('Incomplete')
  expect(element.textContent).toContain('There is no month 25')
  expect(await type('3/5/1985')).toBe('Mar 05 1985')
  props.modelValue = '1951-08-09'
  await nextTick()
  await nextTick()
  expect(props.modelValue).toBe('Aug 09 1951')
})
