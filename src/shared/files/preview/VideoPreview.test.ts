/*
 * Checks when the video preview closes by itself and when it reports loading. A shared set-up
 * mounts the component with fake timers and writes its updates of the viewed key back into the
 * props, so closing really removes the player. The tests then send media events to the video
 * element and look at the document.
 */
import { nextTick } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { mount, unguarded } from '../../test-mount'
import { videoAt } from '../../frame/video'
import VideoPreview from './VideoPreview.vue'

beforeEach(() => {
  vi.useFakeTimers()
  // Vitest runs the returned function after each test, so fake timers don't leak into the next
  // one.
  return () => vi.useRealTimers()
})

async function setUp(viewing: string, ...keys: string[]) {
  const loading = vi.fn()
  const { props } = mount(
    VideoPreview,
    {
      viewing: viewing as string | null,
      videos: keys.map((key) => videoAt(key, `https://media.example/${key}`)),
      autoclose: true,
      'onUpdate:viewing': (key: string | null) => (props.viewing = key),
    },
    { loading, openModals: [], $router: unguarded },
  )
  await nextTick()
  await nextTick()
  // Looks the element up anew each time, because closing the preview takes it out of the document.
  const player = () => document.querySelector('video')
  return { loading, player, props, tell: (event: string) => player()!.dispatchEvent(new Event(event)) }
}

test.each<[what: string, keys: string[], events: string[], isOpen: boolean]>([
  ['closes a moment after its end', ['film'], ['ended'], false],
  ['stays open after a press', ['film'], ['ended', 'click'], true],
  ['stays open if there are other files', ['film', 'other'], ['ended'], true],
])('a video %s', async (_, keys, events, isOpen) => {
  const { player, tell } = await setUp('film', ...keys)
  events.forEach(tell)
  // Together the two steps make 1000 ms: the player must still be there at 999 and may go only
  // with the last one.
  await vi.advanceTimersByTimeAsync(999)
  expect(player()).toBeTruthy()
  await vi.advanceTimersByTimeAsync(1)
  expect(!!player()).toBe(isOpen)
})

test('the loading indicator appears only for an existing video', async () => {
  const { loading, tell, props } = await setUp('film', 'film')
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  expect(loading).toHaveBeenLastCalledWith('video-preview', true)
  tell('canplay')
  expect(loading).toHaveBeenLastCalledWith('video-preview', false)
  // No video has this key, so the indicator must not be switched on again.
  props.viewing = 'nothing'
  await nextTick()
  expect(loading).toHaveBeenLastCalledWith('video-preview', false)
})
