/*
 * Checks the order, pauses and failures of `inSlices`. Later slices start through a
 * `MessageChannel`, so the tests wait for the full result.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { inSlices } from './in-slices'

afterEach(() => vi.unstubAllGlobals())

it('keeps the order, and runs the code that awaits a reply before the next message', async () => {
  const heard: string[] = []
  const hand = inSlices((message: string) => {
    heard.push(message)
    if (!message.startsWith('reply')) return false
    // Stands for code that needs several promise steps after a reply. They finish before the next
    // slice, which is a task of its own.
    void Promise.resolve()
      .then(() => null)
      .then(() => heard.push(`after ${message}`))
    return true
  })
  hand(['push 1', 'reply 1', 'push 2'])
  hand(['push 3'])
  await vi.waitFor(() => expect(heard).toHaveLength(5))
  expect(heard).toEqual(['push 1', 'reply 1', 'after reply 1', 'push 2', 'push 3'])
})

it('handles urgent messages before those that wait', async () => {
  const heard: string[] = []
  const hand = inSlices(
    (message: string) => !!heard.push(message),
    (message) => message === 'history',
  )
  // `teams` is handled within this call, and the true result ends the slice, so the other two
  // still wait when `history` arrives.
  hand(['teams', 'people', 'cases'])
  hand(['places', 'history'])
  await vi.waitFor(() => expect(heard).toEqual(['teams', 'history', 'people', 'cases', 'places']))
})

it('pauses while it handles many messages', async () => {
  let now = 0
  vi.stubGlobal('performance', { now: () => now })
  // Each message moves the clock by 1. The first slice may last 10, so it stops after message 11.
  const hand = inSlices(() => ++now < 0)
  hand(Array.from({ length: 5000 }, () => 'push'))
  expect(now).toBeLessThan(20)
  await vi.waitFor(() => expect(now).toBe(5000))
})

it('goes on after a message that fails', async () => {
  const heard: string[] = []
  const hand = inSlices((message: string) => {
    if (message === 'bad') throw new Error('a handler fails')
    return !heard.push(message)
  })
  expect(() => hand(['bad', 'good'])).toThrow('a handler fails')
  await vi.waitFor(() => expect(heard).toEqual(['good']))
})
