const blockSize = 2048

/** 0 for silence to 35 for full scale; above 2 somebody speaks. */
export function loudness(samples: Float32Array): number {
  let sum = 0
  for (const sample of samples) sum += Math.abs(sample)
  return Math.floor(35 * Math.sqrt(sum / samples.length))
}

/** Reports every change of the loudness of a track; the answer ends it. */
export function volumeMeter(track: MediaStreamTrack, report: (level: number) => void): () => void {
  const context = new AudioContext()
  const analyser = new AnalyserNode(context, { fftSize: blockSize })
  context.createMediaStreamSource(new MediaStream([track])).connect(analyser)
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
    void context.close()
  }
}
