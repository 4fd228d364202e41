import { computed, reactive, watch } from 'vue'
import { expect, test } from 'vitest'
import { Upsertable } from './upsertable'

interface Bed {
  id: number
  name: string | null
  tags: string[]
  ward: string | null
}
const Beds = Upsertable<Bed, 'id'>('id', { name: null, tags: [], ward: null })
const newWard = (...beds: Partial<Bed>[]) => {
  const list = reactive<Bed[]>([])
  Beds(list).upsert(beds)
  return list
}

test('a placeholder is made once and filled in place', () => {
  const list = newWard()
  expect(Beds(list).get(1)).toBeUndefined()
  const bed = Beds(list).get(1, true)
  Beds(list).upsert([{ id: 1, name: 'A' }, { id: 2 }, { id: 2, name: 'B' }])
  expect(Beds(list).get(1)).toBe(bed)
  expect(list.map((one) => one.name)).toEqual(['A', 'B'])
})

test('INSERT keeps the stored record, and COMPARE assigns only the fields that differ', () => {
  const list = newWard({ id: 1, name: 'A', tags: ['x'] })
  const { tags } = list[0]!
  Beds(list).upsert({ id: 1, name: 'other' }, 'INSERT')
  expect(list[0]!.name).toBe('A')
  Beds(list).upsert({ id: 1, name: 'B', tags: ['x'] }, 'COMPARE')
  expect(list[0]!.name).toBe('B')
  expect(list[0]!.tags).toBe(tags)
})

test('null instead of a list becomes an empty list', () => {
  const list = newWard({ id: 1, tags: null as never }, { id: 2, tags: ['x'] })
  for (const mode of ['UPSERT', 'COMPARE'] as const)
    Beds(list).upsert({ id: 2, name: null, tags: null as never }, mode)
  expect(list.map(({ tags }) => tags)).toEqual([[], []])
  expect(list[0]!.tags).not.toBe(list[1]!.tags)
})

test('an unchanged record triggers no watcher, and a new one triggers only those that looked it up', () => {
  const list = newWard({ id: 1, name: 'A', tags: ['x'] })
  let woken = 0
  watch([() => Beds(list).get(1)?.tags, () => list[0]!.name], () => woken++, { flush: 'sync' })
  const second = computed(() => Beds(list).get(2)?.name)
  expect(second.value).toBeUndefined()
  Beds(list).upsert([{ id: 1, name: 'A', tags: ['x'] }], 'COMPARE')
  Beds(list).upsert({ id: 2, name: 'B' })
  expect(woken).toBe(0)
  expect(second.value).toBe('B')
})

test('a look-up by another field follows changes and removals', () => {
  const list = newWard({ id: 1 }, { id: 2, ward: '7B' }, { id: 3, ward: '7B' })
  const in7B = computed(() => Beds(list).getByPropValue('ward', '7B')?.id)
  const in5C = computed(() => Beds(list).getByPropValue('ward', '5C')?.id)
  expect([in7B.value, in5C.value]).toEqual([2, undefined])
  Beds(list).upsert({ id: 2, ward: '5C' })
  expect([in7B.value, in5C.value]).toEqual([3, 2])
  Beds(list).remove(3)
  expect(in7B.value).toBeUndefined()
})

test('reset keeps fields that the record type does not know', () => {
  const list = newWard({ id: 1, name: 'A', extra: 1 } as Partial<Bed>)
  expect(Beds(list).reset(1)).toEqual({ id: 1, name: null, tags: [], ward: null, extra: 1 })
})

test('records put into the list by other code are found', () => {
  const list = newWard()
  list.push({ id: 9, name: 'pushed', tags: [], ward: null })
  expect(Beds(list).get(9)?.name).toBe('pushed')
  expect(Beds(list).upsert({ id: 9, ward: 'x' })).toBe(list[0])
})
