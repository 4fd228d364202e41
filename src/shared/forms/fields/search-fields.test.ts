import { nextTick } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Envelope } from '@/core/protocol/envelope'
import { countryList } from './country-list'
import { mount } from '../../test-mount'
import MobilePhoneWithCountry from './MobilePhoneWithCountry.vue'
import SearchInputCountry from './SearchInputCountry.vue'
import SearchInputGeo from './SearchInputGeo.vue'
import SearchInputProfessionspecialty from './SearchInputProfessionspecialty.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const refusal = { error: 'The list is not there' }
const suburb = (name: string) => ({ id: name, suburb: name, postcode: '2065' })

/** Mounts a field whose requests are answered by the test. */
function setUp(component: object, given: object = {}, answer?: (list: string) => Envelope) {
  const asked: [text: string, answer: (reply: Envelope) => void][] = []
  const members = {
    succeeded: (reply: Envelope) => !reply.error,
    wsFetchList: (list: string, { searchText }: { searchText: string }) =>
      new Promise<Envelope>((resolve) => {
        asked.push([searchText, resolve])
        if (answer) resolve(answer(list))
      }),
    $toaster: { error: vi.fn() },
  }
  const { element, props } = mount(component, given, members)
  const input = element.querySelector('input')!
  return {
    asked,
    props,
    input,
    async type(text: string) {
      input.focus()
      input.value = text
      input.dispatchEvent(new Event('input'))
      await vi.advanceTimersByTimeAsync(300)
    },
    async press(...keys: string[]) {
      for (const key of keys) {
        input.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
        await nextTick()
      }
    },
    rows: () => [...element.querySelectorAll('[role=option]')].map((row) => row.textContent!.trim()),
    status: () => element.querySelector('[role=status]')?.textContent?.trim(),
  }
}

test('only the reply to the current text is shown, and a failure is not shown as an empty list', async () => {
  const chosen = vi.fn()
  const { type, press, asked, rows, status, input } = setUp(SearchInputGeo, { 'onUpdate:modelValue': chosen })
  await type('north')
  await type('northside')
  await type('north')
  expect(asked.map(([text]) => text)).toEqual(['north', 'northside'])

  asked[1]![1]({ data: [suburb('Northside')] })
  await vi.advanceTimersByTimeAsync(0)
  expect(rows()).toEqual([])
  asked[0]![1]({ data: [suburb('North Bay'), suburb('Northside')] })
  await vi.advanceTimersByTimeAsync(0)
  expect(rows()).toEqual(['North Bay, 2065', 'Northside, 2065'])

  await type('nowhere')
  await press('ArrowDown', 'Enter')
  asked[2]![1](refusal)
  await vi.advanceTimersByTimeAsync(0)
  expect([rows(), status()]).toEqual([[], undefined])

  await type('north')
  asked[3]![1]({ data: [suburb('North Bay'), suburb('Northside')] })
  await vi.advanceTimersByTimeAsync(0)
  expect(chosen).not.toHaveBeenCalled()
  await press('ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter')
  expect(chosen.mock.calls).toEqual([[suburb('Northside')]])
  expect(document.activeElement).toBe(input)
  await type('')
  expect(chosen).toHaveBeenLastCalledWith(null)
})

const country = (code: string) => countryList.find(({ value }) => value === code)

test.each([
  ['a code selects its country', { modelValue: 'NZ' }, 'NZ'],
  ['an empty value becomes the default', { defaultCountry: 'AU' }, 'AU'],
  [
    'a country that is not allowed becomes the default',
    { modelValue: country('NZ'), defaultCountry: 'AU', allowCodes: ['AU'] },
    'AU',
  ],
  [
    'a default that is not allowed is cleared',
    { modelValue: country('AU'), defaultCountry: 'AU', denyCodes: ['AU'] },
    null,
  ],
  [
    'a default that is not allowed leaves other choices alone',
    { modelValue: country('NZ'), defaultCountry: 'AU', denyCodes: ['AU'] },
    undefined,
  ],
])('%s', (_, given, wanted) => {
  const emitted = vi.fn()
  setUp(SearchInputCountry, { ...given, 'onUpdate:modelValue': emitted })
  expect(emitted.mock.calls).toEqual(wanted === undefined ? [] : [[wanted && country(wanted)]])
})

test('the country of a phone number follows the record, and is found without accents', async () => {
  const { props, input, type, rows } = setUp(MobilePhoneWithCountry, {
    modelValue: { code: '', number: '' },
    defaultCountry: 'AU',
    'onUpdate:modelValue': (phone: object) =>
      void Promise.resolve().then(() => Object.assign(props, { modelValue: phone })),
  })
  await nextTick()
  expect(props).toMatchObject({ modelValue: { code: 'AU', number: '' } })
  Object.assign(props, { modelValue: { code: 'NZ', number: '021 123 4567' } })
  await nextTick()
  expect(input.value).toBe('New Zealand')
  await type('turkiye')
  expect(rows()).toEqual([expect.stringContaining('Türkiye')])
})

test('an entry of both lists of professions is one row with both ids', async () => {
  const emitted: unknown[] = []
  const { input, rows, press } = setUp(
    SearchInputProfessionspecialty,
    {
      combine: true,
      'onUpdate:specialty': (work: object) => emitted.push(work),
      'onUpdate:profession': (work: object) => emitted.push(work),
    },
    (list) =>
      list === 'find-medical-profession'
        ? {
            data: [
              { id: 'p1', label: 'Pharmacist' },
              { id: 'p2', label: 'Midwife', license_required: true },
            ],
          }
        : {
            data: [
              { id: 's2', label: 'Midwife' },
              { id: 's3', label: 'Dialysis' },
            ],
          },
  )
  input.focus()
  await vi.advanceTimersByTimeAsync(0)
  expect(rows()).toEqual(['Dialysis', 'Midwife', 'Pharmacist'])
  await press('ArrowDown', 'ArrowDown', 'Enter')
  expect(emitted).toEqual([
    { id: 's2', label: 'Midwife' },
    { id: 'p2', label: 'Midwife', license_required: true },
  ])
})
