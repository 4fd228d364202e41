import { expect, test } from 'vitest'
import { Pushed } from './pushed'

test('a long answer does not undo what was pushed while it is stored', async () => {
  const pushed = new Pushed()
  const store = new Map([['600', 'old']])
  pushed.note('600')
  const answer = Array.from({ length: 700 }, (_, id) => ({ id: String(id), state: 'answered' }))
  const storing = pushed.store(
    answer,
    ({ id }) => id,
    (piece) => piece.forEach(({ id, state }) => store.set(id, state)),
  )
  store.set('650', 'pushed')
  pushed.note('650')
  await storing
  expect([store.get('600'), store.get('650'), store.size]).toEqual(['answered', 'pushed', 700])
})
