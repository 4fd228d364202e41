import { expect, test, vi } from 'vitest'
import { colorGrad, getImg, str2Color } from './avatars'

test.each([
  ['', '#000000'],
  ['abc', '#627801'],
])('the colour of "%s"', (text, color) => {
  expect(str2Color(text)).toBe(color)
})

test('callers of one picture share one request; a refused one is asked for again', async () => {
  URL.createObjectURL = () => 'blob:picture'
  const fetch = vi
    .fn()
    .mockResolvedValueOnce(new Response(null, { status: 204 }))
    .mockResolvedValue(new Response('x'))
  vi.stubGlobal('fetch', fetch)
  await expect(getImg('/a')).rejects.toThrow('204')
  expect(await Promise.all([getImg('/a'), getImg('/a')])).toEqual(['blob:picture', 'blob:picture'])
  await getImg('/a')
  expect(fetch).toHaveBeenCalledTimes(2)
})

test('a picture without an uid can stand in an attribute', () => {
  const picture = colorGrad('org_image')
  expect(picture).toMatch(/^data:image\/svg\+xml;utf8,<svg/)
  expect(picture).not.toContain('#')
})
