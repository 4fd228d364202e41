import { ref } from 'vue'
import { useRoot } from './root'
import { useWhen } from './use-when'

/**
 * Loads the record that a screen is about, and again on each connection. A record that is missing may only be on its
 * way: `isAnswered` tells when the server has spoken, `hasFailed` when it refused or was not heard.
 */
export function useRecordLoad(load: () => Promise<boolean>) {
  const isAnswered = ref(false)
  const hasFailed = ref(false)
  async function ask() {
    hasFailed.value = false
    isAnswered.value = await load()
    hasFailed.value = !isAnswered.value
  }
  if (useRoot().wsConnected) void ask()
  useWhen('connected', ask)
  return { isAnswered, hasFailed, ask }
}
