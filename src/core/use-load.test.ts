/*
 * Runs `useLoad` in a small mounted app with fake timers, so that minutes of repeated requests
 * pass at once. Each step moves the clock, then compares the text on the screen with the number of
 * requests so far.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp, h } from 'vue'
import { whenTrigger } from './event-bus'
import type { Root } from './root'
import { useLoad } from './use-load'

beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

test('a refused request is repeated, a new connection loads again, and a closed screen stops', async () => {
  // Taken in order: two refusals and a success for the first connection, then a refusal for the
  // second.
  const answers = [false, false, true, false]
  const ask = vi.fn(async () => answers.shift()!)
  const screen = {
    setup() {
      const { isAnswered, hasFailed } = useLoad(ask)
      return () => (hasFailed.value ? 'failed' : isAnswered.value ? 'there' : 'loading')
    },
  }
  const place = document.createElement('div')
  const app = createApp({ mixins: [whenTrigger], render: () => h(screen) })
  const root = app.mount(place) as unknown as Root
  const after = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    return [place.textContent, ask.mock.calls.length]
  }
  expect(await after(60_000)).toEqual(['loading', 0])
  root.trigger('connected')
  expect(await after(0)).toEqual(['failed', 1])
  expect(await after(1250)).toEqual(['failed', 2])
  expect(await after(60_000)).toEqual(['there', 3])

  root.trigger('connected')
  expect(await after(0)).toEqual(['failed', 4])
  app.unmount()
  // The fourth request was refused, so it would be repeated within this minute if unmounting did
  // not end the load.
  expect((await after(60_000))[1]).toBe(4)
})
