const blockSize = 2048

/** Gives the loudness from 0 (silence) to 35 (full scale). Values above 2 count as speech. */
export function loudness(samples: Float32Array): number {
  let sum = 0
  for (const sample of samples) sum += Math.abs(sample)
  return Math.floor(35 * Math.sqrt(sum / samples.length))
}

/** The audio context of all meters, because browsers allow only a few contexts. */
let shared: { context: AudioContext; users: number } | undefined

/** Reports every change of the loudness of a track, until the returned function is called. */
export function volumeMeter(track: MediaStreamTrack, report: (level: number) => void): () => void {
  const own = (shared ??= { context: new AudioContext(), users: 0 })
  const { context } = own
  const source = context.createMediaStreamSource(new MediaStream([track]))
  const analyser = new AnalyserNode(context, { fftSize: blockSize })
  source.connect(analyser)
  own.users++
  // The browser suspends a context that was created before the user has pressed anything on the page.
  void context.resume()
  const samples = new Float32Array(blockSize)
  let last = 0
  const timer = setInterval(
    () => {
      analyser.getFloatTimeDomainData(samples)
      const level = loudness(samples)
      if (level !== last) report((last = level))
    },
    (blockSize / context.sampleRate) * 1000,
  )
  return () => {
    clearInterval(timer)
    source.disconnect()
    if (--own.users) return
    shared = undefined
    void context.close()
  }
}
