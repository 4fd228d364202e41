import type { Ref } from 'vue'
import { onBeforeUnmount, watch } from 'vue'

/** Tells when what stands behind the last row comes into view, and again after a change of the rows that leaves it there. */
export function useNearEnd(sentinel: Ref<Element | null>, rows: () => unknown, reached: () => void): void {
  const observer = new IntersectionObserver((entries) => {
    if (entries.at(-1)!.isIntersecting) reached()
  })
  onBeforeUnmount(() => observer.disconnect())
  watch(
    [rows, sentinel],
    () => {
      observer.disconnect()
      // It reports at once when the end is still in view.
      if (sentinel.value) observer.observe(sentinel.value)
    },
    { flush: 'post' },
  )
}
