/** How long messages are gathered, in milliseconds. */
const window = 5

/** Posts the first message at once and gathers those that follow closely into one batch. */
export function inBatches<T>(post: (messages: T[]) => void): (message: T) => void {
  let batch: T[] | undefined
  const send = () => {
    const full = batch!
    batch = undefined
    if (!full.length) return
    post(full)
    batch = []
    setTimeout(send, window)
  }
  return (message) => {
    if (!batch) {
      batch = []
      queueMicrotask(send)
    }
    batch.push(message)
  }
}
