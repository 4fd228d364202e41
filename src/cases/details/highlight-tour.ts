import { onScopeDispose, ref, watch } from 'vue'

const turn = 750
const lingering = 250

/**
 * Highlights the chips of a legend: of each legend in turn when their number changes, and of the one under
 * the pointer.
 */
export function useHighlightTour(types: () => string[]) {
  const highlightType = ref('')
  let timers: ReturnType<typeof setTimeout>[] = []
  const stop = () => timers.forEach(clearTimeout)

  function showLater(steps: [type: string, delay: number][]) {
    stop()
    timers = steps.map(([type, delay]) => setTimeout(() => (highlightType.value = type), delay))
  }

  watch(
    () => types().length,
    (count) => {
      if (count > 1) showLater([...types(), ''].map((type, index) => [type, index * turn]))
    },
  )
  onScopeDispose(stop)

  return {
    highlightType,
    enter(type: string) {
      stop()
      highlightType.value = type
    },
    leave: () => showLater([['', lingering]]),
  }
}
