import { onBeforeUnmount, ref } from 'vue'
import type { TimedPermission } from './TimedDisplay.vue'

/** Whoever asks for another code or mail waits for the one that is on its way (ms). */
export const resendPause = 30_000

/** A pause that can show how it passes, and ends by itself. */
export function usePause(length: number) {
  const permission = ref<TimedPermission>()
  let timer: ReturnType<typeof setTimeout> | undefined
  function end() {
    clearTimeout(timer)
    permission.value = undefined
  }
  function begin() {
    end()
    permission.value = { time: Date.now(), max: length }
    timer = setTimeout(end, length)
  }
  onBeforeUnmount(end)
  return { permission, begin, end }
}
