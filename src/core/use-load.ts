import { onScopeDispose, ref } from 'vue'
import { stayAt } from './per-root'
import { insist } from './persevere'
import { useRoot } from './root'
import { useWhen } from './use-when'

/**
 * Loads the data of a screen on each connection, and repeats the request after a refusal for as long as the
 * screen is open. `isAnswered` tells whether the last answer was a success, `hasFailed` whether it was a
 * refusal or lost. Until one is set, a missing record may still be loading.
 */
export function useLoad(ask: () => Promise<boolean>) {
  const root = useRoot()
  const isAnswered = ref(false)
  const hasFailed = ref(false)
  let latest = 0
  onScopeDispose(() => latest++)

  /** Loads at once. Resolves with whether the first attempt succeeded. */
  function load(): Promise<boolean> {
    const number = ++latest
    const isHere = stayAt(root)
    const isWanted = () => number === latest && isHere()
    hasFailed.value = false
    return insist(async () => {
      const isSuccess = await ask()
      if (isWanted()) {
        isAnswered.value = isSuccess
        hasFailed.value = !isSuccess
      }
      return isSuccess
    }, isWanted)
  }

  if (root.wsConnected) void load()
  useWhen('connected', load)
  return { isAnswered, hasFailed, load }
}
