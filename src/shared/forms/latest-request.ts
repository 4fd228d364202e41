import { onScopeDispose, ref } from 'vue'
import { wait } from '@/core/wait'

/** For what is asked again while an answer is still on its way: only the latest request counts. */
export function useLatestRequest() {
  /** From the call of `run` until the answer, also during the delay. */
  const isRunning = ref(false)
  let latest = 0
  /** What was sent and not answered yet, by what it asks for. */
  const onTheirWay = new Map<string, Promise<unknown>>()

  function cancel() {
    latest++
    isRunning.value = false
  }
  onScopeDispose(cancel)

  function sendOnce<T>(send: () => Promise<T>, key: string): Promise<T> {
    const sent = (onTheirWay.get(key) as Promise<T> | undefined) ?? send()
    onTheirWay.set(key, sent)
    const forget = () => onTheirWay.delete(key)
    sent.then(forget, forget)
    return sent
  }

  /**
   * Sends after the delay (ms). Gives nothing when another request or the end of the screen came first.
   * What has a key is not sent again while its answer is on its way.
   */
  async function run<T>(send: () => Promise<T>, delay = 0, key?: string): Promise<T | undefined> {
    const asked = ++latest
    isRunning.value = true
    if (delay) await wait(delay)
    if (asked !== latest) return undefined
    try {
      const answer = await (key === undefined ? send() : sendOnce(send, key))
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
