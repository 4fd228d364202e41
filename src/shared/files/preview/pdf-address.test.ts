/*
 * Builds viewer addresses and reads them back: only a stored file on an accepted server gives an
 * address, while foreign hosts, escaped parent folders and a missing parameter give undefined.
 */
import { expect, test } from 'vitest'
import { pdfViewerPath, requestedPdf } from './pdf-address'

const host = 'http://localhost:6001'
const server = 'http://localhost:6021'

test.each([
  [pdfViewerPath('ward/gas', server), `${server}/store/media/ward/gas`],
  [pdfViewerPath('ward/gas', 'https://evil.example'), undefined],
  [pdfViewerPath('ward/gas', `${server}@evil.example`), undefined],
  [pdfViewerPath('..%2f..%2fapi/lists', server), undefined],
  ['/pdf/viewer.html', undefined],
])('"%s" asks for %s', (address, file) => {
  expect(requestedPdf(new URL(address, host).search, host)).toBe(file)
})
