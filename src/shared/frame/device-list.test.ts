import { expect, test } from 'vitest'
import { listDevices } from './device-list'

const chrome = { browser: { name: 'Chrome', version: '143.2.1' }, os: { name: 'Windows', version: '11' } }

test('sessions that look alike share an entry, except for the current session', () => {
  const entries = listDevices([
    { token: 'first', isCurrentSession: false, last_used: 1, ...chrome },
    { token: 'own', isCurrentSession: true, last_used: 2, ...chrome },
    { token: 'third', isCurrentSession: false, last_used: 9, ...chrome },
    { token: 'phone', isCurrentSession: false, last_used: 5, device: { vendor: 'Acme', model: 'One' } },
    { token: 'bare', isCurrentSession: false },
  ])
  expect(entries.map(({ name, tokens, isCurrent }) => [name, tokens, isCurrent])).toEqual([
    ['Chrome 143.0', ['first', 'third'], false],
    ['Acme One', ['phone'], false],
    ['Chrome 143.0', ['own'], true],
    ['Unknown session information', ['bare'], false],
  ])
})
