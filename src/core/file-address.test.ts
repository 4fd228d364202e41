/*
 * Checks under which type a file from another user is opened, and which paths of stored files are
 * turned into an address at all.
 */
import { expect, test, vi } from 'vitest'
import { safeAddress, storedFileAddress } from './file-address'

test.each([
  ['image/png', 'image/png'],
  ['audio/ogg; codecs=opus', 'audio/ogg'],
  ['application/pdf', 'application/pdf'],
  ['text/html; charset=utf-8', 'application/octet-stream'],
  ['application/xhtml+xml', 'application/octet-stream'],
  ['image/x+xml', 'application/octet-stream'],
  ['', 'application/octet-stream'],
])('a sent file of the type "%s" is opened as "%s"', async (type, opened) => {
  // Puts the blob's type into the address, so that the test can read which type the file was
  // given.
  vi.spyOn(URL, 'createObjectURL').mockImplementation((file) => `blob:${(file as Blob).type}`)
  expect(await safeAddress(new Blob(['<script>'], { type }))).toBe(`blob:${opened}`)
})

test('an SVG file becomes a data URL, which does not share the origin of the client', async () => {
  const drawing = new Blob(['<svg/>'], { type: 'image/svg+xml' })
  expect(await safeAddress(drawing)).toBe(`data:image/svg+xml;base64,${btoa('<svg/>')}`)
})

// `%j` makes tabs and line breaks visible in the test's name. Browsers drop both from a URL, so
// `.\t./` would become `../`.
test.each([
  ['ward/3f2b-1c/thumb', true],
  ['../../api/sso/login?a=/1', false],
  ['..%2f..%2fapi/login', false],
  ['.\t./.\n./api/login', false],
  ['..\\..\\api/login', false],
  ['ward/1?a=', false],
  ['ward/1#', false],
])('a sent file at %j is requested: %s', (path, isAsked) => {
  const address = isAsked ? `https://api.test/store/media/${path}` : undefined
  expect(storedFileAddress('https://api.test', path)).toBe(address)
})
