/** How long messages are gathered, in milliseconds. */
const window = 5

/** Hands on at once what is said first; what follows close behind leaves together. */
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
