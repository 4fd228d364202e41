import type { Ref } from 'vue'
import { nextTick, watch } from 'vue'

/** So long before it lands, nobody takes back a press (ms). */
const pressTime = 300

/**
 * Rows change places as news and answers come. Whoever is about to press one of them would hit another, and write to
 * the wrong person: for a moment presses go nowhere where another row has just stood.
 */
export function useSteadyPresses(list: Readonly<Ref<Element | null>>, rows: () => unknown[]): void {
  const drawn = () => [...(list.value?.children ?? [])]

  watch(rows, async () => {
    const before = drawn()
    await nextTick()
    for (const [at, row] of drawn().entries())
      if (before[at] && before[at] !== row) row.animate?.({ pointerEvents: ['none', 'none'] }, pressTime)
  })
}
