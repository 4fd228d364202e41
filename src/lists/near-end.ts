import type { Ref } from 'vue'
import { onBeforeUnmount, watch } from 'vue'

/**
 * Calls `reached` when the element after the last row comes into view, and again if it is still in view after
 * the rows have changed.
 */
export function useNearEnd(sentinel: Ref<Element | null>, rows: () => unknown, reached: () => void): void {
  const observer = new IntersectionObserver((entries) => {
    if (entries.at(-1)!.isIntersecting) reached()
  })
  onBeforeUnmount(() => observer.disconnect())
  watch(
    [rows, sentinel],
    () => {
      observer.disconnect()
      // A new observation reports at once if the element is in view.
      if (sentinel.value) observer.observe(sentinel.value)
    },
    { flush: 'post' },
  )
}
