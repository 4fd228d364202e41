import type { Ref } from 'vue'
import { computed, onBeforeUnmount, onMounted, ref, watch } from 'vue'

/** Height of the composer with one line of text (px). */
const oneLine = 50

/** Whether the controls of the composer have a row of their own under the field. */
export function useStacking(
  composer: Ref<HTMLElement | null>,
  state: () => {
    mode?: string
    isEmpty: boolean
    hasFocus: boolean
    /** A panel is open over the composer, so nothing may move. */
    isHeld: boolean
  },
) {
  const isNarrow = ref(false)
  /** Stays true until the field is empty, because with the row under it the composer is always higher. */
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
