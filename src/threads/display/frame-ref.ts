import type { ShallowRef } from 'vue'
import { effect, onScopeDispose, shallowRef } from 'vue'

/**
 * Gives the result of `read`, updated at most once a frame, and a function that updates it at once. `read`
 * may ask for the next frame itself.
 */
export function useFrameRef<T>(
  read: (readAgain: () => void) => T,
): [shown: Readonly<ShallowRef<T>>, readNow: () => void] {
  const shown = shallowRef() as ShallowRef<T>
  let frame = 0

  function readSoon() {
    frame ||= requestAnimationFrame(readNow)
  }
  function readNow() {
    cancelAnimationFrame(frame)
    frame = 0
    runner()
  }

  const runner = effect(() => void (shown.value = read(readSoon)), { scheduler: readSoon })
  onScopeDispose(() => cancelAnimationFrame(frame))
  return [shown, readNow]
}
