import { expect, it } from 'vitest'
import { encodeWav } from './wav'

it('writes a standard header, and limits samples that are too loud', async () => {
  const wav = encodeWav([new Float32Array([0, 0.5]), new Float32Array([1, 1.2, -1.2])], 48_000)
  expect(wav.type).toBe('audio/wav')
  const bytes = new DataView(await wav.arrayBuffer())
  const header = [...new Uint8Array(bytes.buffer, 0, 44)]
  expect(header.map((byte) => byte.toString(16).padStart(2, '0')).join('')).toBe(
    [
      ...['52494646', '2e000000', '57415645', '666d7420', '10000000', '0100', '0100'],
      ...['80bb0000', '00770100', '0200', '1000', '64617461', '0a000000'],
    ].join(''),
  )
  expect([0, 1, 2, 3, 4].map((i) => bytes.getInt16(44 + 2 * i, true))).toEqual([
    0, 16384, 32767, 32767, -32768,
  ])
})
