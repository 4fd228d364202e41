/** How long messages may be handled at a stretch, in milliseconds. */
const slice = 10

/**
 * Handles messages in their order, with pauses in which the page can draw and
 * answer its user. When `handle` gives true, whatever waited for the message goes
 * on before the next one is handled.
 */
export function inSlices<T>(handle: (message: T) => boolean): (messages: T[]) => void {
  let waiting: T[] = []
  let isBusy = false
  // Timers are slowed down in hidden pages.
  const pause = new MessageChannel()

  const run = () => {
    const end = performance.now() + slice
    let next = 0
    try {
      while (next < waiting.length) if (handle(waiting[next++]!) || performance.now() > end) break
    } finally {
      waiting = waiting.slice(next)
      isBusy = waiting.length > 0
      if (isBusy) pause.port2.postMessage(null)
    }
  }
  pause.port1.onmessage = run

  return (messages) => {
    waiting.push(...messages)
    if (isBusy) return
    isBusy = true
    run()
  }
}
