import { expect, test, vi } from 'vitest'
import { fetchKept } from './fetch-kept'

test.each([
  [200, undefined, 200],
  [503, undefined, 201],
  [404, undefined, 201],
  // A missing portrait is a valid answer, because most people have none.
  [404, 500, 404],
  [502, 500, 201],
])('a cached status %i with `refusedFrom` %s gives %i', async (kept, refusedFrom, given) => {
  const answer = async (_: string, { cache }: RequestInit) =>
    new Response('', { status: cache === 'reload' ? 201 : kept })
  vi.stubGlobal('fetch', answer)
  expect((await fetchKept('/store/media/a', { refusedFrom })).status).toBe(given)
})
