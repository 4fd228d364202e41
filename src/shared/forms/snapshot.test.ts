import { expect, test } from 'vitest'
import type { FieldPath } from './snapshot'
import { makeSnapshot } from './snapshot'

const nurse = { id: 4, label: 'Nurse' }

test.each<[object, string[] | undefined, object, boolean]>([
  [{ name: 'Ann', note: undefined }, undefined, { name: 'Ann', other: 1 }, true],
  [{ name: 'Ann' }, ['name'], { name: '' }, false],
  [{ name: 'Ann' }, [], { name: 'Ann' }, false],
  [{ name: 'Ann' }, [], {}, true],
  [{ job: nurse }, ['job.id'], { job: { id: 4, label: 'Registered nurse' } }, true],
  [{ job: nurse }, ['job.id'], { job: { id: 5, label: 'Nurse' } }, false],
  [{ job: nurse }, ['job.id'], { job: null }, false],
  [{ job: null }, ['job.id'], { job: nurse }, false],
  [{ job: { label: 'Nurse' } }, ['job.id'], { job: { label: 'Other' } }, false],
])('%j, compared by %j, equals %j: %s', (source, keys, other, isEqual) => {
  expect(makeSnapshot(source, keys as FieldPath<object>[]).equal(other)).toBe(isEqual)
})
