import { onScopeDispose, ref } from 'vue'
import { stayAt } from './per-root'
import { insist } from './persevere'
import { useRoot } from './root'
import { useWhen } from './use-when'

/**
 * Loads what a screen needs: on each connection, and after a refusal again for as long as the screen is open.
 * A record that is missing may only be on its way: `isAnswered` tells when the server has spoken, `hasFailed` when
 * it refused or was not heard.
 */
export function useLoad(ask: () => Promise<boolean>) {
  const root = useRoot()
  const isAnswered = ref(false)
  const hasFailed = ref(false)
  let latest = 0
  onScopeDispose(() => latest++)

  /** Asks at once. Settles with whether the first answer was a success. */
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
