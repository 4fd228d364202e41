import type { Ref } from 'vue'
import { computed, onBeforeUnmount, onMounted, ref, watch } from 'vue'

/** What the bar measures while it holds one line. */
const oneLine = 50

/** Whether the controls of the composer stand in a row under its field. */
export function useStacking(
  composer: Ref<HTMLElement | null>,
  state: () => { mode?: string; isEmpty: boolean; hasFocus: boolean },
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

  return computed(() => {
    const { mode, isEmpty, hasFocus } = state()
    if (mode === 'inline') return false
    return mode === 'height' ? hasGrown.value : isNarrow.value && (hasFocus || !isEmpty)
  })
}
