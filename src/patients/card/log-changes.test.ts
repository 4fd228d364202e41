import { expect, it } from 'vitest'
import { fieldChanges } from './log-changes'

const clinic = { mloc_uid: 'clinic', provider_no: '1122334A', label: 'Chest Clinic' }

it.each([
  ['a number that a referral brought', { provider: clinic }, {}, ['1122334A (Chest Clinic)', '']],
  ['a number taken away', { provider: null }, { provider: clinic }, ['', '1122334A (Chest Clinic)']],
  ['no number before or after', { provider: null }, { provider: null }, undefined],
  [
    'a day of birth, which is the same in every time zone',
    { dob: '1950-03-02' },
    { dob: '1950-02-03T23:30:00-11:00' },
    ['Mar 02 1950', 'Feb 03 1950'],
  ],
])('tells of %s', (_, updated, previous, texts) => {
  const [change] = fieldChanges({ updated, previous })
  expect(change && [change.now, change.before]).toEqual(texts)
})

it('shows only the identifiers that have changed', () => {
  const mrn = { label: 'MRN', value: '7745218' }
  const bed = (value: string) => ({ label: 'Bed', value })
  const body = { updated: { identifiers: [mrn, bed('5')] }, previous: { identifiers: [mrn, bed('4')] } }
  expect(fieldChanges(body)[0]!.items).toEqual([
    { text: 'Bed : 5', change: 'inserted' },
    { text: 'Bed : 4', change: 'deleted' },
  ])
})
