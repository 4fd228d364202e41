/** How long messages are gathered, in milliseconds. */
const window = 5

/** Hands the first message on at once; those that follow close behind leave together. */
export function inBatches<T>(post: (messages: T[]) => void): (message: T) => void {
  let batch: T[] | undefined
  const gather = () => {
    batch = []
    setTimeout(() => {
      const full = batch ?? []
      batch = undefined
      if (!full.length) return
      post(full)
      gather()
    }, window)
  }
  return (message) => {
    if (batch) return void batch.push(message)
    post([message])
    gather()
  }
}
