import type { VNode } from 'vue'
import { nextTick, watch } from 'vue'

type Drawn = () => Iterable<Element> | null | undefined

/** Users need longer than this to see something and press it (ms). */
const moment = 500

/**
 * Makes an element ignore presses for a moment after it has moved or appeared, because such a press was meant
 * for the element that was there before.
 */
export const hold = (element: Element, milliseconds = moment): void =>
  void element.animate?.({ pointerEvents: ['none', 'none'] }, milliseconds)

/**
 * Makes the parent of a component that is about to be removed ignore presses, so that none hits what replaces
 * the component.
 */
export const holdPlace = ({ el }: VNode): void => hold((el as Element).parentElement!)

/**
 * Makes a list ignore presses for a moment when a row takes the place of another one. Rows move when messages
 * and answers arrive.
 */
export function useSteadyPresses(drawn: Drawn, rows: () => unknown): void {
  watch(rows, async () => {
    const before = [...(drawn() ?? [])]
    await nextTick()
    const moved = [...(drawn() ?? [])].filter((row, at) => before[at] && before[at] !== row)
    for (const list of new Set(moved.map((row) => row.parentElement!))) hold(list)
  })
}

/**
 * Makes all buttons ignore presses for a moment when their `names` change, because a second press could undo
 * the first. Rows that react to presses have to be passed as a whole, otherwise a press would reach them
 * through a button.
 */
export function useSteadyButtons(drawn: Drawn, names: () => unknown[]): void {
  watch(
    () => names().join(),
    () => [...(drawn() ?? [])].forEach((button) => hold(button)),
    { flush: 'post' },
  )
}
