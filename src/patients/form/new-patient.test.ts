import { h, nextTick, reactive } from 'vue'
import { afterEach, expect, test } from 'vitest'
import type { PracticePatient } from '@/app/top-bar-host'
import { persist } from '@/core/persist'
import type { Root } from '@/core/root'
import { anyInvalid } from '@/shared/forms/form'
import { mount } from '@/shared/test-mount'
import { useNewPatient } from './new-patient'
import { blankIdentifier, blankPatient, usePatientRules } from './patient-form'

afterEach(() => persist.user.clearItems())

const root = reactive({
  underWay: false,
  isLoading: () => root.underWay,
  userLocationsStore: [],
  patientObjStore: [],
}) as unknown as Root & { underWay: boolean }

function open() {
  persist.user = 'amelia'
  let parts!: ReturnType<typeof useNewPatient> & { rules: ReturnType<typeof usePatientRules> }
  const Form = {
    setup() {
      const patient = useNewPatient(root)
      parts = { ...patient, rules: usePatientRules(patient.form.patientObj) }
      return () => h('form')
    },
  }
  return { ...mount(Form, {}), ...parts }
}

const mrn = { label: 'MRN', value: '7745218' }
const thelma = { first_name: 'Thelma', last_name: 'Carrow', dob: '1947-06-12' }

test.each<[string, Partial<PracticePatient>, boolean]>([
  ['the same patient again', { ...thelma, dob: '1947-06-12T00:00:00' }, true],
  ['a sister', { ...thelma, first_name: 'Thel' }, false],
  ['a namesake', { ...thelma, dob: null }, false],
])('text about a patient is deleted when a different one is imported: %s', (_, next, stays) => {
  const { form, importPatient } = open()
  form.patientObj.identifiers = [mrn]
  const { provider: _p, identifiers: _i, ...blank } = blankPatient()
  importPatient({ ...blank, ...thelma })
  expect(form.patientObj.identifiers).toEqual([mrn])

  Object.assign(form.caseObj, { enabled: true, subject: 'Bed 5', message: 'On apixaban', team_uids: ['icu'] })
  importPatient({ ...blank, ...next })
  expect(form.patientObj).toMatchObject({
    ...next,
    dob: next.dob && thelma.dob,
    identifiers: [stays ? mrn : blankIdentifier()],
  })
  expect(form.caseObj).toMatchObject({
    enabled: true,
    team_uids: ['icu'],
    subject: stays ? 'Bed 5' : null,
    message: stays ? 'On apixaban' : null,
  })
})

test('after a reset the rules check the new input', async () => {
  const { form, reset, rules } = open()
  expect(anyInvalid(rules.value)).toBe(true)
  reset()
  form.patientObj.last_name = 'Carrow'
  await nextTick()
  expect(anyInvalid(rules.value)).toBe(false)
})

test('a form that is opened again during the creation is reset when it succeeds', async () => {
  const first = open()
  Object.assign(first.form.patientObj, thelma)
  root.underWay = true
  first.keep()
  first.app.unmount()

  const second = open()
  expect(second.form.patientObj).toMatchObject(thelma)
  first.form.createdUid = 'thelma'
  first.keep()
  first.reset()
  root.underWay = false
  await nextTick()
  expect(second.form).toMatchObject({ createdUid: null, patientObj: { first_name: null } })
})

test.each([false, true])(
  'a form that another tab has sent is cleared, unless it was changed here: %s',
  async (isChanged) => {
    const { form, keep, app } = open()
    Object.assign(form.patientObj, thelma)
    keep()
    app.unmount()

    const tab = open()
    await nextTick()
    if (isChanged) tab.form.patientObj.first_name = 'Theodora'
    const key = persist.user.fullKey('patientDraft')
    persist.user.removeItem('patientDraft')
    window.dispatchEvent(new StorageEvent('storage', { key, newValue: null }))
    expect(tab.form.patientObj.first_name).toBe(isChanged ? 'Theodora' : null)
  },
)
