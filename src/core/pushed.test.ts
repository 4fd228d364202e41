import { expect, test } from 'vitest'
import { Pushed } from './pushed'

test('a late and long answer does not undo what was pushed since it was asked for', async () => {
  const pushed = new Pushed()
  const store = new Map<string, string>()
  const push = (id: string) => {
    store.set(id, 'pushed')
    pushed.note(id)
  }
  push('600')
  const since = pushed.count
  push('10')
  const answer = Array.from({ length: 700 }, (_, id) => ({ id: String(id), state: 'answered' }))
  const storing = pushed.store(
    answer,
    since,
    ({ id }) => id,
    (piece) => piece.forEach(({ id, state }) => store.set(id, state)),
  )
  push('650')
  await storing
  expect(['10', '600', '650'].map((id) => store.get(id))).toEqual(['pushed', 'answered', 'pushed'])
  expect(store.size).toBe(700)
})
