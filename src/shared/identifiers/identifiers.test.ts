/*
 * Checks the map of types and the conversion of identifiers between their compact and expanded
 * forms. Most cases expand an identifier and compact it again, then repeat this with the result to
 * show that the stored form no longer changes.
 */
import { expect, it, test, vi } from 'vitest'
import type { Identifier } from '@/core/records/identifiers'
import { compactIdentifier, expandIdentifier, makeTypesMap } from './identifiers'

const medicare = {
  type: 'text:Medicare Card (AU)',
  label: 'Medicare Card',
  adv: { minlength: 10, maxlength: 10, pattern: String.raw`^\d{10,10}$`, locked: ['pattern'] },
}

// The preset "text" has no name after a colon, so it is skipped and appears only as a basic type.
// The used type "name" is left out for the same reason. "select:Gender" counts as used because it
// is single and in the list, while "date:DOB" is added at the end because nothing offers it.
test('editors list preset types, the option list, basic types, then types of existing identifiers', () => {
  const presets = [{ type: 'select:Gender', single: true }, medicare, { type: 'text' }]
  const types = makeTypesMap(
    presets,
    [{ type: 'select:Gender' }, { type: 'date:DOB' }, { type: 'name' }],
    true,
  )
  expect([...types].map(([type, { name, used }]) => [type, name, !!used])).toEqual([
    ['select:Gender', 'Gender', true],
    ['text:Medicare Card (AU)', 'Medicare Card (AU)', false],
    ['select', 'Option List', false],
    ['text', 'Text', false],
    ['date', 'Date', false],
    ['phone', 'Phone', false],
    ['date:DOB', 'DOB', true],
  ])
})

// Each case gives an identifier, its expected compact form without the uid, and presets if it
// needs them. An empty phone or name keeps its value, because an object with fields does not count
// as empty, whereas the empty string of the date is removed.
test.each<[string, Identifier, compact: Identifier, types?: [typeof medicare]]>([
  ['an empty date', { label: 'DOB', type: 'date' }, { label: 'DOB', type: 'date' }],
  [
    'a phone without a number',
    { type: 'phone', value: '' },
    { type: 'phone', value: { code: null, number: '' } },
  ],
  [
    'a name that used to be a choice',
    { type: 'name:Next of kin', value: 'Leila', adv: { options: ['Leila'] } },
    { type: 'name:Next of kin', value: { first_name: '', last_name: '' } },
  ],
  ['a plain text beyond its room', { value: 'x'.repeat(300) }, { value: 'x'.repeat(250) }],
  ['another length', { adv: { maxlength: 3 }, value: 'abcd' }, { adv: { maxlength: 3 }, value: 'abc' }],
  [
    'a ready-made type, which brings its options',
    { type: medicare.type, value: '2951' },
    { type: medicare.type, value: '2951', adv: medicare.adv },
    [medicare],
  ],
])('%s is stored without default fields, in a stable form', (_, identifier, compact, presets) => {
  // The identifier is passed to the map as well, so that its own type is known even without
  // presets.
  const exchange = (given: Identifier) =>
    compactIdentifier(expandIdentifier(given, makeTypesMap(presets, [given])))
  const stored = exchange(identifier)
  // The cases have no uid, so expanding makes one from the first eight hex digits of a UUID. The
  // second exchange must keep it.
  expect(stored).toEqual({ ...compact, uid: expect.stringMatching(/^[\da-f]{8}$/) })
  expect(exchange(stored)).toEqual(stored)
})

it('keeps an identifier of an unknown type, without options', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const given = { uid: '1', type: 'name', label: 'Carer', value: { first_name: 'Mei', last_name: 'Tan' } }
  // Without arguments the map holds just the basic types, so "name" is not found. The value still
  // keeps both its parts, because their shape follows from the type's text and not from the map.
  expect(expandIdentifier(given, makeTypesMap())).toMatchObject({
    ...given,
    _typeName: 'Unknown',
    adv: { none: true },
  })
})
