import type { ShallowRef } from 'vue'
import { effect, onScopeDispose, shallowRef } from 'vue'

/** What `read` gives, read anew once a frame however often it changes; and a function that does not wait. */
export function useFrameRef<T>(read: () => T): [shown: Readonly<ShallowRef<T>>, readNow: () => void] {
  const shown = shallowRef() as ShallowRef<T>
  let isWaiting = false
  let isOver = false
  onScopeDispose(() => (isOver = true))
  const runner = effect(() => void (shown.value = read()), {
    scheduler() {
      if (isWaiting) return
      isWaiting = true
      requestAnimationFrame(() => {
        isWaiting = false
        if (!isOver) runner()
      })
    },
  })
  return [shown, runner]
}
