/** One video in several formats, the best first. */
export interface Video {
  key: string
  sources: { src: string; type: string }[]
  /** The picture that is shown before the video plays. */
  poster: string
}

/** Gives the sources of a video. The address has no file extension. */
export const videoAt = (key: string, address: string): Video => ({
  key,
  sources: ['webm', 'mp4'].map((format) => ({ src: `${address}.${format}`, type: `video/${format}` })),
  poster: `${address}.jpg`,
})
