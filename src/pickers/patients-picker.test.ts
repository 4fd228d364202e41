import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PatientSkel } from '@/core/records/patients'
import { modals } from '@/shared/store/modals'
import { mount, unguarded } from '@/shared/test-mount'
import type { PickablePatient } from './pickable-patient'
import PatientsPicker from './PatientsPicker.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const entry = (patient_uid: string, more: Partial<PatientSkel> = {}) => ({
  patient_uid,
  _name: patient_uid,
  _s: patient_uid,
  _primaryCarer: 'me',
  tags: [],
  ...more,
})

/** Opens a picker for the patients a, b and c; d has another carer and e is archived. */
async function open(props: object, patients?: object[]) {
  const known = ['a', 'b', 'c'].map((uid) => entry(uid))
  const others = [entry('d', { _primaryCarer: 'other' }), entry('e', { archived: true })]
  const events: [string, unknown?][] = []
  mount(
    PatientsPicker,
    {
      ...props,
      'onUpdate:modelValue': (picked: unknown) => events.push(['picked', picked]),
      onClose: () => events.push(['close']),
    },
    {
      userObj: { user_uid: 'me' },
      wsConnected: true,
      isDesktop: true,
      myPatientsSkel: patients ?? [...known, ...others],
      onlyKnownPatientTags: [],
      marksOfNamesakes: new Map(),
      onboardingStatusPatients: { isDone: true },
      getMyPatients: async () => ({ keys: [], hasMore: false, lastLoaded: {} }),
      getMyPatientsTags: async () => {},
      syncKnownPatients: async () => {},
      knownUser: () => ({}),
      knownPatient: (uid: string) => entry(uid),
      $router: unguarded,
    },
    undefined,
    [modals],
  )
  await vi.advanceTimersByTimeAsync(10)
  const picker = document.querySelector('.patients-picker')!
  const press = async (id: string) => {
    picker.querySelector<HTMLElement>(`[data-qe-new="action:${id}"]`)!.click()
    await vi.advanceTimersByTimeAsync(1)
  }
  const rows = () => [...picker.querySelectorAll('.result-name, li small')].map((part) => part.textContent)
  return { picker, events, press, rows }
}

test('only own patients are listed, and unavailable ones come last with the reason', async () => {
  const mapMyPatients = (patient: PickablePatient) => ({
    ...patient,
    _disabled: patient.patient_uid === 'a' && 'In another case',
  })
  const { rows, press, events } = await open({ multi: true, mapMyPatients })
  expect(rows()).toEqual(['b', 'c', 'a', 'In another case'])
  for (const uid of ['a', 'c', 'b', 'c']) await press(`patient-item|${uid}`)
  await press('subbmit')
  expect(events).toEqual([['picked', ['b']], ['close']])
})

test('a single selection is applied after a moment, also when it is pressed twice', async () => {
  const { press, events } = await open({ modelValue: 'a', autosubmit: true })
  await press('patient-item|b')
  await press('patient-item|b')
  expect(events).toEqual([])
  await vi.advanceTimersByTimeAsync(300)
  expect(events).toEqual([['picked', 'b'], ['close']])
})

test.each([
  ['Discard', [['close']]],
  ['Apply', [['picked', ['a', 'b']], ['close']]],
])('a changed selection is not discarded without a question: %s', async (answer, expected) => {
  const { picker, press, events } = await open({ modelValue: ['a'], warnOnClose: true })
  await press('patient-item|b')
  await press('close')
  expect([events, picker.textContent!.includes('You have changes')]).toEqual([[], true])
  const panel = [...picker.querySelectorAll<HTMLElement>('.pickerCloseWarningPanel button')]
  panel.find((button) => button.textContent!.includes(answer))!.click()
  expect(events).toEqual(expected)
})

test('a user who is not the primary carer of any patient sees a message', async () => {
  const { picker } = await open({ multi: true }, [entry('d', { _primaryCarer: 'other' })])
  expect(picker.textContent).toContain("You aren't currently a Primary Carer of a patient.")
  expect(picker.querySelector('[data-qe-new="action:subbmit"]')).toBeNull()
})
