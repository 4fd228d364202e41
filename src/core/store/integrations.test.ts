import { watchEffect } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { _integrations } from './integrations'
import { testRoot } from './test-root'

const record = (int_key: string, more = {}) => ({ int_key, type: 'VISAGE', alias: int_key, ...more }) as never

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('sends loads in quick succession once, and gives every caller the list', async () => {
  const list = [record('a'), record('b')]
  const { root, sentData } = testRoot({
    slices: [_integrations],
    answers: { 'my-integrations': { data: list } },
  })
  const first = root.getMyIntegrations(['a'])
  await vi.advanceTimersByTimeAsync(100)
  const second = root.getMyIntegrations(['b'])
  await vi.advanceTimersByTimeAsync(500)
  expect(sentData('my-integrations')).toHaveLength(1)
  expect(await Promise.all([first, second])).toEqual([list, list])
  expect(root.myIntegrations.map((one) => one.int_key)).toEqual(['b'])
})

it('lists the last used first, with their entries in the catalogue', async () => {
  const { root } = testRoot({
    slices: [_integrations],
    answers: {
      'my-integrations': {
        data: [
          record('old', { create_date: 1 }),
          record('used', { create_date: 1, last_used: 5, type: 'GONE' }),
          record('new', { create_date: 9 }),
        ],
      },
    },
  })
  void root.getMyIntegrations()
  await vi.advanceTimersByTimeAsync(500)
  expect(root.myIntegrations.map((one) => [one.int_key, one.integration?.alias])).toEqual([
    ['new', 'Pro Medicus: Visage RIS'],
    ['used', undefined],
    ['old', 'Pro Medicus: Visage RIS'],
  ])
})

it('is loaded by the first view that reads it, and not again if it is empty', async () => {
  const { root, sentData } = testRoot({
    slices: [_integrations],
    answers: { 'my-integrations': { data: [] } },
  })
  watchEffect(() => void root.myIntegrations.length)
  await vi.advanceTimersByTimeAsync(600)
  root.myIntegrationsStore.push(record('a'))
  root.myIntegrationsStore.pop()
  await vi.advanceTimersByTimeAsync(2000)
  expect(sentData('my-integrations')).toHaveLength(1)
})

it('removes an integration only after the server has removed it', async () => {
  const { root, answers, sentData } = testRoot({
    slices: [_integrations],
    answers: { 'my-integrations': { data: [record('a')] }, 'change-integration': { error: 'In use' } },
  })
  void root.getMyIntegrations()
  await vi.advanceTimersByTimeAsync(500)

  const [mine] = root.myIntegrations
  expect(await root.removeIntegration(mine!)).toEqual({ error: 'In use' })
  expect(root.myIntegrations).toHaveLength(1)

  answers['change-integration'] = { data: record('a') }
  await root.removeIntegration(mine!)
  expect(root.myIntegrationsStore).toEqual([])
  expect(sentData('change-integration')[0]).toMatchObject({ int_key: 'a', alias: 'a', expired: true })
})

it('drops integrations that the answer lacks, but not one that was created meanwhile', async () => {
  const { root, answers } = testRoot({
    slices: [_integrations],
    answers: {
      'my-integrations': { data: [record('a'), record('b')] },
      'new-integration': { data: record('c') },
    },
  })
  void root.getMyIntegrations()
  await vi.advanceTimersByTimeAsync(500)

  answers['my-integrations'] = async () => {
    answers['my-integrations'] = { data: [record('b'), record('c')] }
    await root.newIntegration({ type: 'VISAGE' } as never)
    return { data: [record('b')] }
  }
  void root.getMyIntegrations()
  await vi.advanceTimersByTimeAsync(1500)
  expect(root.myIntegrationsStore.map(({ int_key }) => int_key).sort()).toEqual(['b', 'c'])
})
