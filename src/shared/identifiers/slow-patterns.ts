import { shallowReactive } from 'vue'
import PatternWorker from './pattern.worker?worker&inline'

/** Milliseconds for one test, with the start of its worker. */
const patience = 1000

/** Past it a text passes, as with a pattern that is none. */
const test = (pattern: string, text: string) =>
  new Promise<boolean>((resolve) => {
    const worker = new PatternWorker()
    const end = (fits: boolean) => {
      clearTimeout(timer)
      worker.terminate()
      resolve(fits)
    }
    const timer = setTimeout(end, patience, true)
    worker.onmessage = ({ data }: MessageEvent<boolean>) => end(data)
    worker.onerror = () => end(true)
    worker.postMessage([pattern, text])
  })

/**
 * Some patterns take years for a text: whoever opened a case with such a pair could do nothing any more.
 * Each form keeps its own answers, which go with it.
 */
export function useSlowPatterns() {
  const answers = shallowReactive(new Map<string, boolean>())
  const running = new Map<string, Promise<void>>()

  /** Views that read this follow the answer; until then the text passes. */
  function fitsSlowly(pattern: string, text: string): boolean {
    const key = JSON.stringify([pattern, text])
    const answer = answers.get(key)
    if (answer === undefined && !running.has(key))
      running.set(
        key,
        test(pattern, text).then((fits) => {
          answers.set(key, fits)
          running.delete(key)
        }),
      )
    return answer ?? true
  }

  /** What is judged counts once all answers for it are there. */
  async function settled<T>(judge: () => T): Promise<T> {
    judge()
    while (running.size) {
      await Promise.all(running.values())
      judge()
    }
    return judge()
  }

  return { fitsSlowly, settled }
}
