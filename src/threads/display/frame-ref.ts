import type { ShallowRef } from 'vue'
import { effect, onScopeDispose, shallowRef } from 'vue'

/**
 * What `read` gives, read anew once a frame however often it changes; and a function that does not wait.
 * `read` may ask for the next frame itself.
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
