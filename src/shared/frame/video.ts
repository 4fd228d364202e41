/** One video in several formats, the best first. */
export interface Video {
  key: string
  sources: { src: string; type: string }[]
  /** The picture that is shown before it plays. */
  poster: string
}

/** The address has no ending. */
export const videoAt = (key: string, address: string): Video => ({
  key,
  sources: ['webm', 'mp4'].map((format) => ({ src: `${address}.${format}`, type: `video/${format}` })),
  poster: `${address}.jpg`,
})
