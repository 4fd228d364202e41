const blockSize = 2048

/** 0 for silence to 35 for full scale; above 2 somebody speaks. */
export function loudness(samples: Float32Array): number {
  let sum = 0
  for (const sample of samples) sum += Math.abs(sample)
  return Math.floor(35 * Math.sqrt(sum / samples.length))
}

/** Browsers allow few of them, so that all meters share one. */
let shared: { context: AudioContext; users: number } | undefined

/** Reports every change of the loudness of a track; the answer ends it. */
export function volumeMeter(track: MediaStreamTrack, report: (level: number) => void): () => void {
  const own = (shared ??= { context: new AudioContext(), users: 0 })
  const { context } = own
  const source = context.createMediaStreamSource(new MediaStream([track]))
  const analyser = new AnalyserNode(context, { fftSize: blockSize })
  source.connect(analyser)
  own.users++
  // It may be older than the first touch of the page.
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
