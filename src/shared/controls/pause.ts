import { onBeforeUnmount, ref } from 'vue'
import type { TimedPermission } from './TimedDisplay.vue'

/** How long the user has to wait before they can request another code or mail (ms). */
export const resendPause = 30_000

/** Gives a pause that ends by itself. `TimedDisplay` can show its `permission`. */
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
