import { expect, it } from 'vitest'
import { mergeLists, mergeTexts } from './merge-lists'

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

it('a field that one of them has emptied is gone', () => {
  const [ask, plain] = [[{ id: 'a', ask: true }], [{ id: 'a' }]]
  expect(mergeLists(ask, plain, ask, isSame)).toEqual(plain)
  expect(mergeLists(ask, ask, plain, isSame)).toEqual(plain)
})

it('joins lists of names, too', () => {
  expect(mergeLists(['a', 'b'], ['a', 'x'], ['a', 'b', 'c'])).toEqual(['a', 'x', 'c'])
})

it('takes a text that came back trimmed for the same', () => {
  expect(mergeTexts('Ward 7B', 'Ward 8 ', 'Ward 8')).toBe('Ward 8 ')
})

it.each([
  ['each changed another line', 'a b c', 'A b c', 'a b C', 'A b C'],
  ['both wrote into an empty text', '', 'a', 'b c', 'a b c'],
  ['both changed the same line', 'a b', 'a mine', 'a theirs', 'a mine theirs'],
  ['the other removed a line', 'a b c', 'a b c d', 'a c', 'a c d'],
  ['a line stands twice', 'x 5 y 5', 'x 5 y 5 z', 'x 5 y 6', 'x 5 y 6 z'],
  ['the other changed lines around mine', 'a b c d', 'a b C d', 'A b c D', 'A b C D'],
  ['each changed a line beside the other’s', 'a b c', 'A b c', 'a B c', 'A B c'],
  ['both wrote the same', 'a', 'a b c', 'a b c', 'a b c'],
])('texts: %s', (_, ...versions) => {
  const [before, mine, theirs, merged] = versions.map((text) => text.replaceAll(' ', '\n')) as [
    string,
    string,
    string,
    string,
  ]
  expect(mergeTexts(before, mine, theirs)).toBe(merged)
})
