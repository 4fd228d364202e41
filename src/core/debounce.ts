/** Merges calls within the delay (ms) of each other into the last one. Every caller gets its result. */
export function debounce<A extends unknown[], R>(
  run: (...args: A) => R | Promise<R>,
  delay: number,
): (...args: A) => Promise<R> {
  let timer: ReturnType<typeof setTimeout> | undefined
  let callers: ((result: Promise<R>) => void)[] = []
  return (...args) =>
    new Promise<R>((resolve) => {
      callers.push(resolve)
      clearTimeout(timer)
      timer = setTimeout(() => {
        const waiting = callers
        callers = []
        const result = (async () => run(...args))()
        for (const answer of waiting) answer(result)
      }, delay)
    })
}
