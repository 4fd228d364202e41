/*
 * Checks that comparison looks through refs and reactive proxies, ignores field order and
 * undefined fields, and that copies are deep.
 */
import { reactive, ref } from 'vue'
import { expect, test } from 'vitest'
import { anyDifference, deepToRaw } from './plain'

test.each([
  [[1, 2], [1, 2, 3], true],
  [{ a: 1, b: [2] }, reactive({ b: [2], a: 1 }), false],
  [null, undefined, true],
  [{}, { a: undefined }, false],
  [{ a: 1 }, { a: 1, b: 2 }, true],
  [[], {}, true],
  [ref(5), 5, false],
])('%j and %j differ: %s', (one, other, isDifferent) => {
  expect(anyDifference(one, other)).toBe(isDifferent)
})

test('a plain copy shares nothing with its source', () => {
  const source = reactive({ rows: [{ value: 'MRN' }], chosen: ref(null) })
  const copy = deepToRaw(source)
  // A shallow copy would share the row object and show the changed text.
  source.rows[0]!.value = 'changed'
  expect(copy).toEqual({ rows: [{ value: 'MRN' }], chosen: null })
})
