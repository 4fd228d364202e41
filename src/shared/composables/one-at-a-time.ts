import { ref } from 'vue'

/**
 * Runs the commands of a screen one at a time. The record may change before the answer comes:
 * a second press would then mean another button.
 */
export function useOneAtATime(onDone: () => void) {
  const isSending = ref(false)

  /** `act` tells whether it has been done. */
  async function change(act: () => Promise<boolean>) {
    isSending.value = true
    const isDone = await act()
    isSending.value = false
    if (isDone) onDone()
  }

  return { isSending, change }
}
