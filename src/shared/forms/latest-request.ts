import { onScopeDispose, ref } from 'vue'
import { wait } from '@/core/wait'

/** Runs requests of which only the latest one counts, for example while the user types a search. */
export function useLatestRequest() {
  /** True from the call of `run` until the reply, also during the delay. */
  const isRunning = ref(false)
  let latest = 0
  /** Requests without a reply yet, by their keys. */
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
   * Sends the request after the delay (ms). Gives undefined if a newer request was made or the component was
   * removed. While a request with the same key is under way, it uses that one's reply.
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
