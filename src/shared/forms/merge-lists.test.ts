import { expect, it } from 'vitest'
import { mergeLists } from './merge-lists'

const isSame = (one: { id: string }, other: { id: string }) => one.id === other.id
const list = (text: string) =>
  text.split(' ').flatMap((entry) => {
    const [id = '', name = id, priority = 'N'] = entry.split('/')
    return id ? { id, name, priority } : []
  })
const written = (entries: ReturnType<typeof list>) =>
  entries.map(({ id, name, priority }) =>
    [id, ...(name === id && priority === 'N' ? [] : [name, priority])].join('/'),
  )

it.each([
  ['both added', 'a b o', 'a x b o', 'a b y o', 'a x b y o'],
  ['each changed another field', 'a b', 'a/new/N b', 'a/a/H b', 'a/new/H b'],
  ['both changed the same field', 'a', 'a/mine/N', 'a/theirs/N', 'a/mine/N'],
  ['one removed, the other added', 'a b', 'a', 'a b c', 'a c'],
  ['one removed what the other changed', 'a b', 'a', 'a b/new/N', 'a b/new/N'],
  ['the other removed', 'a b c', 'a b c/new/N', 'a c', 'a c/new/N'],
  ['I moved, the other added', 'a b c', 'c a b', 'a b x c', 'c a b x'],
  ['the other moved, I changed', 'a b c', 'a/new/N b c', 'c b a', 'c b a/new/N'],
  ['an empty list', '', 'a', 'b', 'a b'],
])('%s', (_, before, mine, theirs, merged) => {
  expect(written(mergeLists(list(before), list(mine), list(theirs), isSame))).toEqual(merged.split(' '))
})

it('a field that one side has removed is removed', () => {
  const [ask, plain] = [[{ id: 'a', ask: true }], [{ id: 'a' }]]
  expect(mergeLists(ask, plain, ask, isSame)).toEqual(plain)
  expect(mergeLists(ask, ask, plain, isSame)).toEqual(plain)
})
