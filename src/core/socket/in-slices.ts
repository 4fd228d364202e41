/**
 * The shortest and longest time for which messages are handled without a pause (ms). Each slice lasts as long
 * as the pause before it, otherwise messages would pile up on a page that draws slowly.
 */
const [shortest, longest] = [10, 100]

/**
 * Handles messages in order, with pauses in which the page can draw and handle input. When `handle` gives
 * true, the code that awaits the message runs before the next one is handled. Only urgent messages overtake
 * others.
 */
export function inSlices<T>(
  handle: (message: T) => boolean,
  isUrgent: (message: T) => boolean = () => false,
): (messages: T[]) => void {
  const waiting: T[] = []
  let isBusy = false
  let pausedAt = 0
  // Used instead of a timer, because browsers slow down timers in hidden pages.
  const pause = new MessageChannel()

  const run = (slice = shortest) => {
    const end = performance.now() + slice
    try {
      while (waiting.length) if (handle(waiting.shift()!) || performance.now() > end) break
    } finally {
      isBusy = waiting.length > 0
      pausedAt = performance.now()
      if (isBusy) pause.port2.postMessage(null)
    }
  }
  pause.port1.onmessage = () => run(Math.min(Math.max(performance.now() - pausedAt, shortest), longest))

  return (messages) => {
    waiting.unshift(...messages.filter(isUrgent))
    waiting.push(...messages.filter((message) => !isUrgent(message)))
    if (isBusy) return
    isBusy = true
    run()
  }
}
