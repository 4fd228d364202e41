/** What the client writes on the document's root element, for the styles. */

export const addRootClass = (...names: string[]): void => document.documentElement.classList.add(...names)

export const removeRootClass = (...names: string[]): void =>
  document.documentElement.classList.remove(...names)

let gapStart = 0
let gapEnd: ReturnType<typeof setTimeout> | undefined

/** Blocks pointer input on the whole page for a while, so that no press meant for what was there hits what comes. */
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
