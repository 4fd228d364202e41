/*
 * Tests the editor's own copy of a list while the list behind it changes. Each test opens the rows
 * on a reactive record, edits either side and waits a tick where the watcher has to catch up. What
 * matters is which side wins for each field, when the rows count as changed, and what a change of
 * type keeps.
 */
import { effectScope, nextTick, reactive } from 'vue'
import { expect, test } from 'vitest'
import { deepToRaw } from '@/core/plain'
import type { Identifier } from '@/core/records/identifiers'
import { identifierPresets } from './identifier-presets'
import { useIdentifierRows, withType } from './identifier-rows'
import { makeTypesMap } from './identifiers'

/**
 * The effect scope lets the watcher and the computed values run without a component.
 */
const open = (record: { identifiers: Identifier[] }) =>
  effectScope().run(() =>
    useIdentifierRows({
      // Reads the property on each call, so a list that replaces the old one is noticed too.
      list: () => record.identifiers,
      presets: () => [],
      withSelect: () => false,
      defaultCountry: () => 'AU',
    }),
  )!

test('answers of the creator are taken over, and edits made here are kept', async () => {
  const record = reactive({
    identifiers: [
      { uid: 'asked', label: 'Provider Number' },
      { uid: 'phone', label: 'Mobile', type: 'phone' },
      { uid: 'edited', label: 'Ward', value: '7B' },
      { uid: 'gone', label: 'Old' },
      { uid: 'removed', label: 'Removed here' },
    ] as Identifier[],
  })
  const { rows, isDirty, compactRows, insertItem, removeItem, saved } = open(record)
  // The phone row has been given the country AU by now, but so has its stored copy, so this is no
  // edit.
  expect(isDirty.value).toBe(false)
  rows.value[2]!.value = '8A'
  removeItem('removed')
  insertItem({ uid: 'new', label: 'New' })

  // Rows 0 and 1 are untouched and take the new answers. Row 2 was changed from 7B to 8A, so it
  // ignores 7C, yet it takes the description, as each field is compared on its own.
  record.identifiers[0]!.value = '2426621'
  record.identifiers[1]!.value = { code: 'NZ', number: '0211234567' }
  record.identifiers[2]!.value = '7C'
  record.identifiers[2]!.desc = 'Where the patient is'
  record.identifiers.splice(3, 1, { uid: 'other', label: 'From elsewhere' })
  await nextTick()
  // The unedited row "gone" leaves with its identifier, and "removed" does not return, because its
  // uid is still among the stored rows. The identifier from elsewhere goes to the end, after the
  // row inserted here.
  expect(compactRows()).toEqual([
    { uid: 'asked', label: 'Provider Number', value: '2426621' },
    { uid: 'phone', label: 'Mobile', type: 'phone', value: { code: 'NZ', number: '0211234567' } },
    { uid: 'edited', label: 'Ward', value: '8A', desc: 'Where the patient is' },
    { uid: 'new', label: 'New' },
    { uid: 'other', label: 'From elsewhere' },
  ])
  expect(isDirty.value).toBe(true)

  // What is sent holds 8A while the row moves on to 8B. Saving makes 8A the stored value, so the
  // row stays changed until it reads 8A again.
  const sent = deepToRaw(rows.value)
  rows.value[2]!.value = '8B'
  saved(sent)
  expect(isDirty.value).toBe(true)
  rows.value[2]!.value = '8A'
  expect(isDirty.value).toBe(false)
})

test('identifiers without a uid are matched by their labels', async () => {
  const record = reactive({ identifiers: [{ label: 'MRN' }, { label: 'Ward', value: '7B' }] as Identifier[] })
  const { rows } = open(record)
  rows.value[1]!.value = '8A'
  // The list still has no uids, so the label has to lead to the uid that the row was given when it
  // was opened.
  record.identifiers[0]!.value = '7741902'
  await nextTick()
  expect(rows.value.map(({ label, value }) => [label, value])).toEqual([
    ['MRN', '7741902'],
    ['Ward', '8A'],
  ])
})

test('a parent that passes the edited list back changes nothing', async () => {
  const host = reactive({ identifiers: [{ uid: 'a', label: 'Ward' }] as Identifier[] })
  const { rows, isDirty, compactRows } = open(host)
  rows.value[0]!.label = 'Bed'
  // The list now equals the edited rows, so nothing is taken over. The stored label stays "Ward",
  // which is why the edit still counts as unsaved.
  host.identifiers = compactRows()
  await nextTick()
  expect([rows.value[0]!.label, isDirty.value]).toEqual(['Bed', true])
})

test('a preset type replaces all fields, and a basic type removes those of the preset', () => {
  const types = makeTypesMap(Object.values(identifierPresets))
  const { rows } = open({ identifiers: [{ uid: 'a', label: 'Who', desc: 'As registered', value: 'Edith' }] })
  const named = withType(rows.value[0]!, types.get('name:Name - Patient')!, types)
  expect(named).toMatchObject({ label: 'Patient Name', name: 'Name - Patient', prefill: true, single: true })
  // A preset type builds the row from the preset alone, so the old uid is dropped with the other
  // fields.
  expect(named.uid).not.toBe('a')

  // A basic type carries over the uid, label and description but not the value, which starts
  // empty.
  const text = withType(named, types.get('text')!, types)
  expect(text).toMatchObject({ uid: named.uid, label: 'Patient Name', value: '' })
  expect(Object.keys(text)).not.toEqual(expect.arrayContaining(['name']))
  expect(text.single ?? text.editDescPrefill).toBeUndefined()
})
