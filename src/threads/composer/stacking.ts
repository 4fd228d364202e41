import type { Ref } from 'vue'
import { computed, onBeforeUnmount, onMounted, ref, watch } from 'vue'

/** What the bar measures while it holds one line. */
const oneLine = 50

/** Whether the controls of the composer stand in a row under its field. */
export function useStacking(
  composer: Ref<HTMLElement | null>,
  state: () => {
    mode?: string
    isEmpty: boolean
    hasFocus: boolean
    /** Something is open over the bar, and nothing may move under the finger. */
    isHeld: boolean
  },
) {
  const isNarrow = ref(false)
  /** Stays until the text is gone: with the row under it, the field is higher than one line anyway. */
  const hasGrown = ref(false)

  const observer = new ResizeObserver(([entry]) => {
    isNarrow.value = composer.value!.offsetWidth < 500
    if (entry!.contentRect.height > oneLine && !state().isEmpty) hasGrown.value = true
  })
  onMounted(() => observer.observe(composer.value!))
  onBeforeUnmount(() => observer.disconnect())
  watch(
    () => state().isEmpty,
    () => (hasGrown.value = false),
  )

  return computed<boolean>((before) => {
    const { mode, isEmpty, hasFocus, isHeld } = state()
    if (mode === 'inline') return false
    if (mode === 'height') return isHeld ? !!before : hasGrown.value
    return isNarrow.value && (hasFocus || !isEmpty || isHeld)
  })
}
