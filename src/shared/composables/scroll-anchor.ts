/** Safari does not keep the place by itself; other browsers do. */
const isNeeded = !globalThis.CSS?.supports?.('overflow-anchor', 'auto')

/**
 * Keeps what is read in its place when a chat grows below it. The scroller counts from its end, so that what comes
 * above moves nothing.
 */
export function useScrollAnchor(scroller: () => HTMLElement | null, sign: 1 | -1) {
  let anchor: Element | undefined
  let below = 0

  const roomBelow = (element: Element) =>
    scroller()!.firstElementChild!.getBoundingClientRect().bottom - element.getBoundingClientRect().bottom

  /** To be called after scrolling. */
  function note() {
    const element = isNeeded && scroller()
    if (!element) return
    // The content may have grown since it was last looked at.
    keep()
    const { left, top, width, height } = element.getBoundingClientRect()
    const content = element.firstElementChild!.firstElementChild
    // The middle may lie in the gap between two messages: then the place below it is looked at. Toasts may lie over both.
    const found = [0, 12]
      .flatMap((offset) => document.elementsFromPoint(left + width / 2, top + height / 2 + offset))
      .find((candidate) => candidate !== content && content?.contains(candidate))
    if (!found) return
    anchor = found
    below = roomBelow(found)
  }

  /** To be called when the content has another size, before it is painted. */
  function keep() {
    const element = isNeeded && scroller()
    if (!element || !anchor?.isConnected) return
    const growth = roomBelow(anchor) - below
    below += growth
    // A user at the very end of a chat sees what comes next.
    if (growth && Math.abs(element.scrollTop) >= 2) element.scrollTop -= growth * sign
  }

  return { note, keep }
}
