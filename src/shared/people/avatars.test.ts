/*
 * Checks the colours, the generated pictures and the two ways of loading a picture: getImg, which
 * shares requests, and loadImg, which reports a stored copy before the one from the server. A map
 * takes the place of the browser's storage.
 */
import { expect, test, vi } from 'vitest'
import { colorGrad, getImg, loadImg, str2Color } from './avatars'

const stored = new Map<string, string>()
vi.mock('idb-keyval', () => ({
  get: async (key: string) => stored.get(key),
  set: async (key: string, value: string) => void stored.set(key, value),
}))

// For "abc" the hash grows from 97 to 3105 to 96354, which is 0x17862. Its lowest byte comes
// first, hence 62, 78, 01.
test.each([
  ['', '#000000'],
  ['abc', '#627801'],
])('the colour of "%s"', (text, color) => {
  expect(str2Color(text)).toBe(color)
})

test('callers of one picture share one request; a refused picture is requested again', async () => {
  URL.createObjectURL = () => 'blob:picture'
  const fetch = vi
    .fn()
    .mockResolvedValueOnce(new Response(null, { status: 204 }))
    .mockResolvedValue(new Response('x'))
  // The 204 is rejected and not remembered, so the next two calls share a second request. The last
  // call is answered from memory.
  vi.stubGlobal('fetch', fetch)
  await expect(getImg('/a')).rejects.toThrow('204')
  expect(await Promise.all([getImg('/a'), getImg('/a')])).toEqual(['blob:picture', 'blob:picture'])
  await getImg('/a')
  expect(fetch).toHaveBeenCalledTimes(2)
})

test('a generated picture without a uid can be used in an attribute', () => {
  const picture = colorGrad('org_image')
  expect(picture).toMatch(/^data:image\/svg\+xml;utf8,<svg/)
  expect(picture).not.toContain('#')
})

test('the stored copy of a picture comes first, then the newer one from the server', async () => {
  vi.useFakeTimers()
  // The address shows the size of the blob, which tells "old" (3) from "newer" (5).
  URL.createObjectURL = (blob) => `blob:${(blob as Blob).size}`
  vi.stubGlobal('fetch', async (url: string) => new Response(url.startsWith('data:') ? 'old' : 'newer'))
  stored.set('avatarCache:icu:7', 'data:image/png;base64,b2xk')
  const pictures: string[] = []
  const onload = (picture: string) => pictures.push(picture)
  loadImg('team_image', 'icu', '7', { onload })
  // The stored copy is read after 50 ms and the server is asked after 500 ms, so the two steps can
  // be observed separately.
  await vi.advanceTimersByTimeAsync(50)
  expect(pictures).toEqual(['blob:3'])
  await vi.advanceTimersByTimeAsync(450)
  vi.useRealTimers()
  await vi.waitFor(() => expect(stored.get('avatarCache:icu:7')).toContain(btoa('newer')))
  expect(pictures).toEqual(['blob:3', 'blob:5'])
  // The picture is now in memory, so onload runs before loadImg returns.
  loadImg('team_image', 'icu', '7', { onload })
  expect(pictures).toHaveLength(3)
})
