import { expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { testRoot } from '@/core/store/test-root'
import type { GuestRoot } from '../root'
import { publicTeamsMixin } from './public-teams'

it('asks again for a team as soon as the connection is back', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const server = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new Error('no line'))
  const routes = [{ path: '/chat/:team_uid/:group_uid', component: {} }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  const root = testRoot({ slices: [publicTeamsMixin], router }).root as unknown as GuestRoot
  await router.push('/chat/respiratory/new')
  await vi.waitFor(() => expect(root.currentTeamPublic).toMatchObject({ isUnreachable: true }))

  server.mockImplementation(async () => Response.json({ data: { name: 'Respiratory' } }))
  root.trigger('connected')
  await vi.waitFor(() =>
    expect(root.currentTeamPublic).toMatchObject({ _loadState: 'OK', name: 'Respiratory' }),
  )
})
