/** How long messages may be handled at a stretch, in milliseconds. */
const slice = 10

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
  // Timers are slowed down in hidden pages.
  const pause = new MessageChannel()

  const run = () => {
    const end = performance.now() + slice
    try {
      while (waiting.length) if (handle(waiting.shift()!) || performance.now() > end) break
    } finally {
      isBusy = waiting.length > 0
      if (isBusy) pause.port2.postMessage(null)
    }
  }
  pause.port1.onmessage = run

  return (messages) => {
    waiting.unshift(...messages.filter(isUrgent))
    waiting.push(...messages.filter((message) => !isUrgent(message)))
    if (isBusy) return
    isBusy = true
    run()
  }
}
