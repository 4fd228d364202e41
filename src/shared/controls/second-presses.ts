/** So long after the first press comes the second one of somebody who presses twice (ms), and so far from it (px). */
const secondPressTime = 700
const secondPressReach = 20

const pressable = 'a, button, label, select, [type=checkbox], [type=radio], [role=option]'
const buttonAt = (x: number, y: number) => document.elementFromPoint(x, y)?.closest(pressable) ?? null

/**
 * Whoever presses twice means one thing: a button that has come to that place since the first press takes no second
 * one. What was there before can be pressed as fast as anybody likes, and so can whatever stands elsewhere.
 */
export function tameSecondPresses(): void {
  let first = { x: 0, y: 0, time: -Infinity, button: null as Element | null }
  let isDropped = false

  function judge({ clientX: x, clientY: y, timeStamp: time, target, isPrimary }: PointerEvent) {
    isDropped = false
    // A press that goes nowhere already is none.
    if (!isPrimary || target === document.documentElement) return
    const isSecond =
      time - first.time < secondPressTime && Math.hypot(x - first.x, y - first.y) < secondPressReach
    const button = isSecond && buttonAt(first.x, first.y)
    isDropped = !!button && button !== first.button
    if (!isDropped) first = { x, y, time, button: buttonAt(x, y) }
  }
  // Keys press buttons, too: their clicks count no presses. The focus stays where it is.
  function drop(event: MouseEvent) {
    if (!isDropped || !event.detail) return
    event.preventDefault()
    event.stopPropagation()
  }
  window.addEventListener('pointerdown', judge, { capture: true })
  for (const name of ['mousedown', 'click'] as const) window.addEventListener(name, drop, { capture: true })
  // Whoever has written something since means something else.
  window.addEventListener('input', () => (first.time = -Infinity), { capture: true })
}
