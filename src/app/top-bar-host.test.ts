/*
 * Drives `followTopBar` against a simulated library. Reads of a patient stay pending until the
 * test answers them, so answers can arrive late or out of order, and the collected handlers are
 * called by hand to play the events. The tests check which patient may be imported at each moment,
 * and how birth dates are converted for the region.
 */
import { reactive } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import { useI18nActions } from '@/core/region'
import type { MainRoot } from '@/core/root'
import { followTopBar } from './top-bar-host'

const person = (FirstName: string, more = {}) => ({
  Data: { Demographics: { Name: { FirstName, Surname: 'Doe' } }, ...more },
})

/** Simulates the top bar's library. Gives the pending reads of a patient and the event handlers. */
async function setUp() {
  const reads: ((answer: unknown) => void)[] = []
  const handlers: (() => void)[] = []
  // The four events share one list, so a handler is known only by its place, which is the order in
  // which `followTopBar` subscribes.
  const event = () => ({ on: (handler: () => void) => handlers.push(handler) })
  window.TPALib = {
    isTopbarAvailable: () => true,
    Provider: class {
      getProviderData = async () => ({ Data: { Name: { Title: 'Dr', FirstName: 'Ann' } } })
    },
    Patient: class {
      /**
       * Each read adds its resolver, so `reads[0]` answers the first read and `reads[1]` the
       * second.
       */
      getPatientData = () => new Promise<never>((resolve) => reads.push(resolve as never))
      notify = () => {}
    },
    TopbarEvents: class {
      OnPatientChangedEvent = event
      OnPatientDataChangedEvent = event
      OnPatientClosedEvent = event
      OnPatientConsentChangedEvent = event
    },
  }
  // Loads nothing: appending the script calls its `onload` at once, with `TPALib` already in
  // place.
  vi.spyOn(document.head, 'append').mockImplementation((script) =>
    (script as HTMLScriptElement).onload!(new Event('load')),
  )
  const unreads = { groups: { all: [] }, cases: { all: [] }, patients: { total: [] }, teams: [] }
  const root = reactive({ unreads, $watch: () => {} }) as unknown as MainRoot
  await followTopBar(root)
  return { root, reads, handlers }
}

test('only the patient who is open now can be imported, and not without consent', async () => {
  const { root, reads, handlers } = await setUp()
  const [change, , close, consent] = handlers

  change!()
  change!()
  reads[1]!(person('Second'))
  await vi.waitFor(() => expect(root.pcsCurrentPtObj?.first_name).toBe('Second'))
  // The older read answers last. Its patient has been replaced, so the answer must not overwrite
  // the second one.
  reads[0]!(person('First'))
  await Promise.resolve()
  expect(root.pcsCurrentPtObj).toMatchObject({ first_name: 'Second', mobile_phone: null })

  consent!()
  // The patient is withdrawn at once, before the new read tells whether consent remains.
  expect(root.pcsCurrentPtObj).toBeNull()
  reads[2]!(person('Second', { Consent: { PatientConsentGiven: false } }))
  await vi.waitFor(() => expect(root.pcsPtStatus).toBe('NO_CONSENT'))
  expect(root.pcsCurrentPtObj).toBeNull()

  close!()
  reads[3]!(null)
  await vi.waitFor(() => expect(root.pcsPtStatus).toBe('NO_PATIENT'))
  expect(await root.pcsTopbarRegisterObj!()).toMatchObject({ title_name: 'Dr.', first_name: 'Ann' })
})

const { setRegion } = useI18nActions({ host: 'http://localhost:6001', buildInfo: {} } as never)
afterEach(() => setRegion('AU'))

// The region decides the order of day and month: `09/02/1963` in AU and `2/9/1963` in US are both
// 9 February. Impossible dates give null, such as 31 February or a 25th month, and so do two-digit
// years and the signed number.
test.each([
  ['1963-02-09T00:00:00Z', 'AU', '1963-02-09'],
  ['19630209', 'AU', '1963-02-09'],
  ['09/02/1963', 'AU', '1963-02-09'],
  ['2/9/1963 12:00:00 AM', 'US', '1963-02-09'],
  ['9 Feb 1963', 'US', '1963-02-09'],
  ['FEBRUARY 9, 1963', 'AU', '1963-02-09'],
  ['OCT 31 1963', 'AU', '1963-10-31'],
  ['31 Feb 1963', 'AU', null],
  ['12/25/1963', 'AU', null],
  ['09/02/63', 'AU', null],
  ['-217900800000', 'AU', null],
])('the birth date %s, received in %s, is %s', async (DoB, region, dob) => {
  await setRegion(region)
  const { root, reads, handlers } = await setUp()
  handlers[0]!()
  reads[0]!({ Data: { Demographics: { DoB } } })
  await vi.waitFor(() => expect(root.pcsCurrentPtObj).toMatchObject({ dob }))
})
