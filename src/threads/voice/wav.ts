const headerSize = 44
const bytesPerSample = 2

/** Encodes one channel as a RIFF WAVE file (PCM, 16 bits). */
export function encodeWav(pieces: Float32Array[], sampleRate: number): Blob {
  const samples = pieces.reduce((count, piece) => count + piece.length, 0)
  const dataSize = samples * bytesPerSample
  const view = new DataView(new ArrayBuffer(headerSize + dataSize))
  const text = (at: number, word: string) =>
    [...word].forEach((letter, i) => view.setUint8(at + i, letter.charCodeAt(0)))

  text(0, 'RIFF')
  view.setUint32(4, headerSize - 8 + dataSize, true)
  text(8, 'WAVEfmt ')
  view.setUint32(16, 16, true)
  view.setUint16(20, 1, true)
  view.setUint16(22, 1, true)
  view.setUint32(24, sampleRate, true)
  view.setUint32(28, sampleRate * bytesPerSample, true)
  view.setUint16(32, bytesPerSample, true)
  view.setUint16(34, 8 * bytesPerSample, true)
  text(36, 'data')
  view.setUint32(40, dataSize, true)

  let at = headerSize
  for (const piece of pieces) {
    for (const sample of piece) {
      view.setInt16(at, Math.max(-32768, Math.min(32767, sample * 32768)), true)
      at += bytesPerSample
    }
  }
  return new Blob([view], { type: 'audio/wav' })
}
