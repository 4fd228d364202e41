import { expect, it } from 'vitest'
import { reactive } from 'vue'
import type { PatientSkel } from '@/core/records/patients'
import { useSelection } from './selection'

it('the shift key skips patients who cannot be selected, and an archived one is deselected', () => {
  const patients = ['anna', 'ben', 'cora', 'dora'].map((patient_uid) =>
    reactive({
      patient_uid,
      _isInOrOutBound: patient_uid === 'ben',
      _read: patient_uid === 'cora',
      archived: false,
    }),
  ) as unknown as PatientSkel[]
  const { selected, selectedArchive, selectedMarkRead, toggle } = useSelection(
    () => patients,
    (uid) => patients.find(({ patient_uid }) => patient_uid === uid),
  )
  toggle(patients[0]!)
  toggle(patients[3]!, true)
  expect([selectedArchive.value, selectedMarkRead.value]).toEqual([
    ['anna', 'cora', 'dora'],
    ['anna', 'dora'],
  ])

  patients[0]!.archived = true
  expect(selected.value).toEqual(['cora', 'dora', 'dora'])
})
