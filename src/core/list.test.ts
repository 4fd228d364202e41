import { expect, test } from 'vitest'
import { dumbSearch, mappedSetter, remove, upsert } from './list'

test('remove takes every occurrence out of the same list', () => {
  const list = ['a', 'b', 'a', 'c', 'a']
  expect(remove(list, 'a', 'c')).toBe(list)
  expect(list).toEqual(['b'])
})

test('upsert leaves equal records alone and merges by mode', () => {
  const kept = { id: 1, name: 'a', extra: true }
  const list: { id: number; name: string; extra?: boolean }[] = [kept]
  upsert(list, { ...kept }, 'id')
  expect(list[0]).toBe(kept)
  upsert(list, { id: 1, name: 'b' }, 'id', 'assign')
  expect(list[0]).toBe(kept)
  upsert(
    list,
    [
      { id: 1, name: 'c' },
      { id: 2, name: 'd' },
    ],
    'id',
    'mergeReplace',
  )
  expect(list).toEqual([
    { id: 1, name: 'c', extra: true },
    { id: 2, name: 'd' },
  ])
})

test.each([
  ['ward  resp', ['Ward 7B Respiratory']],
  ['', ['Ward 7B Respiratory', 'Night handover', "Søren O'Brien"]],
  ['mei', []],
  ['soren o’brien', ["Søren O'Brien"]],
])('dumbSearch requires every word: "%s"', (query, names) => {
  const groups = [
    { name: 'Ward 7B Respiratory', by: 'Mei' },
    { name: 'Night handover', by: null },
    { name: "Søren O'Brien", by: null },
  ]
  expect(dumbSearch(groups, query, ['name']).map((group) => group.name)).toEqual(names)
})

test('an edit view leaves the record untouched', () => {
  const record = { first: 'Amelia', last: 'Forde', title: 'Dr' as string | null }
  const owner: { edit: Partial<typeof record> } = { edit: {} }
  const view = mappedSetter(record, owner, 'edit')
  view.last = 'Ford'
  view.title = null
  expect({ ...view }).toEqual({ first: 'Amelia', last: 'Ford', title: null })
  expect(record).toEqual({ first: 'Amelia', last: 'Forde', title: 'Dr' })
  expect(owner.edit).toEqual({ last: 'Ford', title: null })
})
