import { reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import type { MainRoot } from '@/core/root'
import { followTopBar } from './top-bar-host'

const person = (FirstName: string, more = {}) => ({
  Data: { Demographics: { Name: { FirstName, Surname: 'Doe' } }, ...more },
})

test('only the patient who is open now can be imported, and not without consent', async () => {
  const reads: ((answer: unknown) => void)[] = []
  const handlers: (() => void)[] = []
  const event = () => ({ on: (handler: () => void) => handlers.push(handler) })
  window.TPALib = {
    isTopbarAvailable: () => true,
    Provider: class {
      getProviderData = async () => ({ Data: { Name: { Title: 'Dr', FirstName: 'Ann' } } })
    },
    Patient: class {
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
  vi.spyOn(document.head, 'append').mockImplementation((script) =>
    (script as HTMLScriptElement).onload!(new Event('load')),
  )
  const unreads = { groups: { all: [] }, cases: { all: [] }, patients: { total: [] }, teams: [] }
  const root = reactive({ unreads, $watch: () => {} }) as unknown as MainRoot
  await followTopBar(root)
  const [change, , close, consent] = handlers

  change!()
  change!()
  reads[1]!(person('Second'))
  await vi.waitFor(() => expect(root.pcsCurrentPtObj?.first_name).toBe('Second'))
  reads[0]!(person('First'))
  await Promise.resolve()
  expect(root.pcsCurrentPtObj).toMatchObject({ first_name: 'Second', mobile_phone: null })

  consent!()
  expect(root.pcsCurrentPtObj).toBeNull()
  reads[2]!(person('Second', { Consent: { PatientConsentGiven: false } }))
  await vi.waitFor(() => expect(root.pcsPtStatus).toBe('NO_CONSENT'))
  expect(root.pcsCurrentPtObj).toBeNull()

  close!()
  reads[3]!(null)
  await vi.waitFor(() => expect(root.pcsPtStatus).toBe('NO_PATIENT'))
  expect(await root.pcsTopbarRegisterObj!()).toMatchObject({ title_name: 'Dr.', first_name: 'Ann' })
})
