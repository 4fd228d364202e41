/*
 * Checks how thumbnails share, refresh and retry pictures, using a small component around
 * usePicture and a mocked getImg whose answers each test controls. The answers live in the module
 * and outlast a test, so the tests use different uids to keep out of each other's way.
 */
import type { PropType } from 'vue'
import { defineComponent, h, nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { getImg } from '../../people/avatars'
import { mount } from '../../test-mount'
import { usePicture } from './picture'

// Only the request is mocked; placeholders and colours stay real, because the thumbnails show them
// when a request fails.
vi.mock('../../people/avatars', async (original) => ({ ...(await original<object>()), getImg: vi.fn() }))

const Thumbnail = defineComponent({
  props: { hash: { type: String as PropType<string | null> }, uid: { type: String, default: 'leila' } },
  setup(props) {
    const picture = usePicture(() => ({ type: 'user_profile', uid: props.uid, hash: props.hash }))
    return () => h('img', { src: picture.value.src })
  },
})

test('a late answer does not replace a newer picture', async () => {
  // Keeps the resolver of each request by its hash, the part after "?", so the test can answer in
  // any order.
  const answers: Record<string, (src: string) => void> = {}
  vi.mocked(getImg).mockImplementation(
    (url) => new Promise((resolve) => (answers[url.split('?')[1]!] = resolve)),
  )
  const { element, props } = mount(Thumbnail, { hash: 'old' })
  await vi.waitFor(() => expect(answers.old).toBeDefined())
  props.hash = 'new'
  await vi.waitFor(() => expect(answers.new).toBeDefined())
  answers.new!('blob:new')
  await vi.waitFor(() => expect(element.querySelector('img')!.src).toBe('blob:new'))
  // The newest address already ends in "?new", so this answer is dropped.
  answers.old!('blob:old')
  props.hash = 'taken back'
  await vi.waitFor(() => expect(answers['taken back']).toBeDefined())
  // The picture for "new" is still stored, so it shows without a request, but its address becomes
  // the newest again and the answer for "taken back" is dropped as well.
  props.hash = 'new'
  await nextTick()
  answers['taken back']!('blob:taken back')
  await new Promise((resolve) => setTimeout(resolve))
  expect(element.querySelector('img')!.src).toBe('blob:new')
})

test('a missing picture is not requested again by each new thumbnail', async () => {
  vi.mocked(getImg).mockReset().mockRejectedValue(new Error('404'))
  for (let drawn = 0; drawn < 3; drawn++) {
    const { app, element } = mount(Thumbnail, { uid: 'nobody', hash: null })
    await vi.waitFor(() => expect(element.querySelector('img')!.src).toContain('path'))
    app.unmount()
  }
  // The second and third thumbnails find the failure, which is less than a minute old.
  expect(getImg).toHaveBeenCalledOnce()
})

// A message that begins with 2 or 4 counts as an answer of the server: "404" is final, while "502"
// and "Failed to fetch" are lost.
test('after a reconnect only the pictures that failed without an answer are requested again', async () => {
  const failures: Record<string, string> = {
    lost: 'Failed to fetch',
    away: '502: Bad Gateway',
    none: '404: Not Found',
  }
  vi.mocked(getImg)
    .mockReset()
    .mockImplementation((url) => Promise.reject(new Error(failures[url.split('/').at(-1)!])))
  const pages = Object.keys(failures).map((uid) => mount(Thumbnail, { uid, hash: null }))
  const sources = () => pages.map(({ element }) => element.querySelector('img')!.src)
  await vi.waitFor(() => expect(sources().every((src) => src.includes('path'))).toBe(true))
  vi.mocked(getImg).mockReset().mockResolvedValue('blob:there')
  // Each root asks for lost pictures, but the first one removes their stored failures, so the
  // others don't request them twice.
  for (const { root } of pages) root.trigger('connected')
  await vi.waitFor(() => expect(sources().slice(0, 2)).toEqual(['blob:there', 'blob:there']))
  expect(getImg).toHaveBeenCalledTimes(2)
})

test('a picture is requested once, when its version is known', async () => {
  vi.mocked(getImg).mockReset().mockResolvedValue('blob:tom')
  const { element, props } = mount(Thumbnail, { uid: 'tom', hash: undefined as string | undefined })
  // 100 ms is well below the 3000 ms for which a thumbnail waits for its hash, so nothing may be
  // requested yet.
  await new Promise((resolve) => setTimeout(resolve, 100))
  props.hash = '7'
  await vi.waitFor(() => expect(element.querySelector('img')!.src).toBe('blob:tom'))
  expect(vi.mocked(getImg).mock.calls.map(([url]) => url.split('/').at(-1))).toEqual(['tom?7'])
})
