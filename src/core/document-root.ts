/** Classes and variables that the client sets on the document's root element, for the styles. */

export const addRootClass = (...names: string[]): void => document.documentElement.classList.add(...names)

export const removeRootClass = (...names: string[]): void =>
  document.documentElement.classList.remove(...names)

let gapStart = 0
let gapEnd: ReturnType<typeof setTimeout> | undefined

/** Blocks pointer input for a moment, so that a press does not hit an element that has just appeared. */
export function clickGap(milliseconds = 500): void {
  const { style } = document.documentElement
  clearTimeout(gapEnd)
  cancelAnimationFrame(gapStart)
  style.removeProperty('--js-no-pointer')
  gapStart = requestAnimationFrame(() => {
    style.setProperty('--js-no-pointer', `${milliseconds}ms`)
    gapEnd = setTimeout(() => style.removeProperty('--js-no-pointer'), milliseconds)
  })
}
