import type { VNode } from 'vue'
import { nextTick, watch } from 'vue'

type Drawn = () => Iterable<Element> | null | undefined

/** Users need longer than this to see something and press it (ms). */
const moment = 500

/** For what has just moved, or has come by itself: a press that comes so soon was meant for what stood there before. */
export const hold = (element: Element): void =>
  void element.animate?.({ pointerEvents: ['none', 'none'] }, moment)

/** For a component that is about to go: what takes its place takes no press for a moment. */
export const holdPlace = ({ el }: VNode): void => hold((el as Element).parentElement!)

/** Rows change places as news and answers come. A row that has taken another one's place takes no press for a moment. */
export function useSteadyPresses(drawn: Drawn, rows: () => unknown): void {
  watch(rows, async () => {
    const before = [...(drawn() ?? [])]
    await nextTick()
    for (const [at, row] of [...(drawn() ?? [])].entries()) if (before[at] && before[at] !== row) hold(row)
  })
}

/**
 * Buttons come and go with what they do, and a second press on one could undo the first. When their `names` differ, none
 * takes a press for a moment. Rows that react to presses are held as a whole: a press must not reach them through a
 * button.
 */
export function useSteadyButtons(drawn: Drawn, names: () => unknown[]): void {
  watch(
    () => names().join(),
    () => [...(drawn() ?? [])].forEach(hold),
    { flush: 'post' },
  )
}
