/** What the client writes on the document's root element, for the styles. */

export const addRootClass = (...names: string[]): void => document.documentElement.classList.add(...names)

export const removeRootClass = (...names: string[]): void =>
  document.documentElement.classList.remove(...names)

let gapStart = 0
let gapEnd: ReturnType<typeof setTimeout> | undefined

/**
 * Whoever is writing, or about to, goes on: a press that goes nowhere leaves the focus where it is. But whoever pressed
 * another conversation must not write on in this one.
 */
function keepFocus(event: MouseEvent) {
  event.preventDefault()
  const [, pressed] = document.elementsFromPoint(event.clientX, event.clientY)
  if (pressed?.closest('a')) (document.activeElement as HTMLElement | null)?.blur()
}

function endGap(): void {
  document.documentElement.style.removeProperty('--js-no-pointer')
  removeEventListener('mousedown', keepFocus)
}

/** Blocks pointer input on the whole page for a while, so that no press meant for what was there hits what comes. */
export function clickGap(milliseconds = 300): void {
  clearTimeout(gapEnd)
  cancelAnimationFrame(gapStart)
  endGap()
  gapStart = requestAnimationFrame(() => {
    document.documentElement.style.setProperty('--js-no-pointer', `${milliseconds}ms`)
    addEventListener('mousedown', keepFocus)
    gapEnd = setTimeout(endGap, milliseconds)
  })
}
