import type { Ref } from 'vue'
import { watch } from 'vue'
import { clickGap } from '@/core/document-root'
import { useRoot } from '@/core/root'

/** So long before it lands, nobody takes back a press (ms). */
const pressTime = 300

/**
 * Rows change places as news and answers come. Whoever is about to press one of them would hit another, and write to
 * the wrong person: for a moment presses go nowhere.
 */
export function useSteadyPresses(list: Readonly<Ref<Element | null>>, rows: () => unknown[]): void {
  const root = useRoot()
  watch(rows, (now, before) => {
    const hasMoved = before.some((row, at) => now[at] && now[at] !== row)
    // A finger is nowhere until it presses.
    if (hasMoved && (root.isMobile || list.value?.matches(':hover'))) clickGap(pressTime)
  })
}
