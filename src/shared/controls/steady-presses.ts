import type { Ref } from 'vue'
import { nextTick, watch } from 'vue'

/** So long before it lands, nobody takes back a press (ms). */
const pressTime = 300

/** So long after the first press comes the second one of somebody who presses twice (ms). */
const secondPressTime = 700

const hold = (element: Element, duration: number) =>
  element.animate?.({ pointerEvents: ['none', 'none'] }, duration)

/**
 * Rows change places as news and answers come. Whoever is about to press one of them would hit another, and write to
 * the wrong person: for a moment presses go nowhere where another row has just stood.
 */
export function useSteadyPresses(list: Readonly<Ref<Element | null>>, rows: () => unknown[]): void {
  const drawn = () => [...(list.value?.children ?? [])]

  watch(rows, async () => {
    const before = drawn()
    await nextTick()
    for (const [at, row] of drawn().entries()) if (before[at] && before[at] !== row) hold(row, pressTime)
  })
}

/**
 * Buttons that come and go with what they do: whoever presses one twice must not hit what has taken its place, which
 * may undo it, or do the same to somebody else. So a button that is new, or stands elsewhere, takes no press at first.
 */
export function useSteadyButtons(
  buttons: () => Iterable<Element> | null | undefined,
  names: () => unknown[],
): void {
  const places = () =>
    new Map(
      Array.from(buttons() ?? [], (button) => {
        const { x, y } = button.getBoundingClientRect()
        return [button, `${x} ${y}`]
      }),
    )

  watch(names, async () => {
    const before = places()
    await nextTick()
    for (const [button, place] of places()) if (before.get(button) !== place) hold(button, secondPressTime)
  })
}
