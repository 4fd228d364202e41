import { expect, it } from 'vitest'
import type { LoadStates, Page } from './paged-list'
import { loadPage, pageOf } from './paged-list'

interface Cursor {
  last: string
}

const page = (...keys: string[]): Page<Cursor> =>
  pageOf(
    { data: keys, hasMore: true },
    (key) => key,
    (last) => ({ last }),
  )

/** A server whose answers arrive when the test says so. */
function setUp() {
  const states: LoadStates<Cursor> = {}
  const answers: ((page: Page<Cursor>) => void)[] = []
  const ask = (query: object, forceFetch?: boolean) =>
    loadPage(states, query, () => new Promise((resolve) => answers.push(resolve)), forceFetch)
  return { states, answers, ask }
}

it('gives every caller the page of its own query, and requests it once', async () => {
  const { answers, ask } = setUp()
  const [mine, same, other] = [
    ask({ tag: 'a', archived: false }),
    ask({ archived: false, tag: 'a' }),
    ask({}),
  ]
  expect(answers).toHaveLength(2)
  answers[1]!(page())
  answers[0]!(page('x', 'y'))

  const expected = { keys: ['x', 'y'], hasMore: true, lastLoaded: { last: 'y' } }
  expect(await mine).toEqual(expected)
  expect(await same).toEqual(expected)
  expect(await other).toMatchObject({ keys: [], lastLoaded: {} })
  expect(await ask({ tag: 'a', archived: false })).toMatchObject(expected)
  expect(answers).toHaveLength(2)
})

it('gives the error of a failed request, and sends it again the next time', async () => {
  const { answers, ask } = setUp()
  const failed = ask({})
  answers[0]!({ ...page(), error: 'Lost' })
  expect(await failed).toMatchObject({ error: 'Lost' })
  void ask({})
  expect(answers).toHaveLength(2)
})

it('keeps the forced page when an older answer comes later', async () => {
  const { answers, ask } = setUp()
  const slow = ask({})
  const forced = ask({}, true)
  answers[1]!(page('new'))
  await forced
  answers[0]!(page('old'))
  await slow
  expect(await ask({})).toMatchObject({ keys: ['new'] })
})
