/**
 * How long messages may be handled at a stretch, in milliseconds: as long as the pause before took. Where a page
 * draws slowly, the newest would otherwise come much later.
 */
const [shortest, longest] = [10, 100]

/**
 * Handles messages in their order, with pauses in which the page can draw and
 * answer its user. When `handle` gives true, whatever waited for the message goes
 * on before the next one is handled. Only urgent ones overtake others.
 */
export function inSlices<T>(
  handle: (message: T) => boolean,
  isUrgent: (message: T) => boolean = () => false,
): (messages: T[]) => void {
  const waiting: T[] = []
  let isBusy = false
  let pausedAt = 0
  // Timers are slowed down in hidden pages.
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
