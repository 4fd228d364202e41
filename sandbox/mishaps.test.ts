/*
 * Puts the same requests to `Mishaps` for 500 session tokens, so that even small chances come up,
 * and moves a fake clock to end the sessions' starting time.
 */
import { expect, test, vi } from 'vitest'
import { Mishaps } from './mishaps'

const often = Array.from({ length: 500 }, (_, index) => `session ${index}`)

test('causes only faults that the client recovers from by itself, and each once', () => {
  vi.useFakeTimers()
  const mishaps = new Mishaps(7)
  const refused = (name: string, data?: object) =>
    often.filter((token) => mishaps.refuses(token, name, data)).length
  expect([refused('get-patient'), refused('my-teams')]).toEqual([1, 1])
  expect([refused('create-patient'), refused('my-chat-groups', { filters: {} })]).toEqual([0, 0])

  const broken = () => often.filter((token) => mishaps.breaksLine(token, 'my-profile'))
  const first = broken()
  expect(first.length).toBeGreaterThan(0)
  expect(broken().filter((token) => first.includes(token))).toEqual([])
  // A request that changes data ends the starting time at once, so no line breaks afterwards.
  for (const token of often) mishaps.breaksLine(token, 'send-chat-message')
  expect(broken()).toEqual([])

  mishaps.restart()
  vi.advanceTimersByTime(5000)
  expect(broken().length).toBeGreaterThan(0)
  // Five seconds exceed the starting time of one second.
  vi.advanceTimersByTime(5000)
  expect(broken()).toEqual([])
})
