import { shallowRef } from 'vue'
import { expect, it, vi } from 'vitest'
import { readInPieces } from './read-in-pieces'

it('a list that changes while thousands of items are read replaces the old one completely', async () => {
  const list = shallowRef<string[] | undefined>(Array(1200).fill('old'))
  const read = readInPieces(
    () => list.value,
    (piece) => piece.map((word) => word.toUpperCase()),
  )
  expect(read.value).toEqual([])
  list.value = Array(1100).fill('new')
  await vi.waitFor(() => expect(read.value).toHaveLength(1100))
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(read.value).toEqual(Array(1100).fill('NEW'))
  list.value = undefined
  expect(read.value).toHaveLength(1100)
  list.value = ['few']
  expect(read.value).toEqual(['FEW'])
})
