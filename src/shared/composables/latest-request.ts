import { onScopeDispose, ref } from 'vue'

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

/** For what is asked again while an answer is still on its way: only the latest request counts. */
export function useLatestRequest() {
  /** From the moment that it is asked for, also while it waits. */
  const isRunning = ref(false)
  let latest = 0

  function cancel() {
    latest++
    isRunning.value = false
  }
  onScopeDispose(cancel)

  /** Sends after the delay (ms). Gives nothing when another request or the end of the screen came first. */
  async function run<T>(send: () => Promise<T>, delay = 0): Promise<T | undefined> {
    const asked = ++latest
    isRunning.value = true
    if (delay) await pause(delay)
    if (asked !== latest) return undefined
    try {
      const answer = await send()
      return asked === latest ? answer : undefined
    } catch (failure) {
      if (asked === latest) throw failure
      return undefined
    } finally {
      if (asked === latest) isRunning.value = false
    }
  }

  return { isRunning, run, cancel }
}
