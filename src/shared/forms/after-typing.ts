import { onScopeDispose, ref, shallowRef, watch } from 'vue'

const pause = 250

/** Gives a value that does not change while the user is typing. Call `typed` at each input. */
export function useAfterTyping<T>(current: () => T) {
  const shown = shallowRef(current())
  const isTyping = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined

  watch([current, isTyping], () => {
    if (!isTyping.value) shown.value = current()
  })

  function stop() {
    clearTimeout(timer)
    isTyping.value = false
  }
  onScopeDispose(stop)

  function typed() {
    stop()
    isTyping.value = true
    timer = setTimeout(stop, pause)
  }

  return { shown, typed, stop }
}
