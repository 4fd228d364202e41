import { shallowReactive } from 'vue'
import PatternWorker from './pattern.worker?worker&inline'

/** Time limit of one test, including the start of its worker (ms). */
const patience = 1000

/** Tests a text in a worker. The text passes if the time limit is reached or the pattern is invalid. */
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
 * Tests patterns without blocking the page, because some take years for certain texts. Each form has its own
 * answers.
 */
export function useSlowPatterns() {
  const answers = shallowReactive(new Map<string, boolean>())
  const running = new Map<string, Promise<void>>()

  /** Gives whether a text fits. It passes until the answer is there, which updates the views that read it. */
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

  /** Gives the result of `judge` after all tests that it has started have ended. */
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
