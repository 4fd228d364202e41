import { expect, it } from 'vitest'
import type { Root } from '@/core/root'
import { valueParts } from './identifier-value'

it('shows all values from another system, with related values together', () => {
  const told = {
    pH: 7.29,
    'K <b>rapid</b>': '<b>5.9</b> (>5.5)',
    Consent: false,
    Ward: null,
    Allergies: ['Penicillin'],
    Medications: [{ name: 'Apixaban', dose: { morning: 5, night: 5 } }, { name: 'Digoxin' }],
    GP: { name: 'Dr Wu', phone: null },
  }
  const parts = valueParts(told, {} as Root)
  expect(parts.map(({ key, markup, table }) => table ?? `${key} ${markup ?? ''}`.trim())).toEqual([
    'pH : 7.29',
    'K <b>rapid</b> : 5.9 (&gt;5.5)',
    'Consent : false',
    'Ward',
    'Allergies :',
    'Penicillin',
    'Medications :',
    [
      ['name', 'Apixaban'],
      ['dose', 'morning: 5, night: 5'],
    ],
    [['name', 'Digoxin']],
    'GP :',
    'name : Dr Wu',
    'phone',
  ])
})
