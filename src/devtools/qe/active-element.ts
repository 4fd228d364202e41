/*
 * Follows the focus by comparing `document.activeElement` on each animation frame, and moves a
 * single `Isolator`, made at first use, when it has changed.
 */
import { Isolator } from './isolator'

let frame: Isolator | undefined
let next = 0
let last: Element | null = null

function observe() {
  const { activeElement } = document
  if (activeElement && activeElement !== last) frame!.show(activeElement)
  last = activeElement
  next = requestAnimationFrame(observe)
}

/** Frames the focused element each time the focus moves. */
export function qeShowActiveElement(isOn: boolean): void {
  if (!frame) {
    frame = new Isolator('the element')
    frame.$shadow.classList.add('active-element')
  }
  // Ends the running loop first; otherwise switching on twice would leave two loops, with just one
  // of them cancellable.
  cancelAnimationFrame(next)
  if (isOn) observe()
  else frame.hide()
}
