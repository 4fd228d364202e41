/** Safari does not keep the place by itself; other browsers do. */
const isNeeded = !globalThis.CSS?.supports?.('overflow-anchor', 'auto')

/** What stands in the middle of the scroller: a whole message, but not the day around it. */
function inMiddle(scroller: HTMLElement): Element | undefined {
  const { left, top, width, height } = scroller.getBoundingClientRect()
  const content = scroller.firstElementChild!.firstElementChild
  // The middle may lie in the gap between two messages: then the place below it is looked at. Toasts may lie over both.
  return [0, 12]
    .flatMap((offset) => document.elementsFromPoint(left + width / 2, top + height / 2 + offset))
    .findLast(
      (candidate) =>
        candidate !== content && content?.contains(candidate) && candidate.clientHeight < height / 2,
    )
}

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
    const found = inMiddle(element)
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

/**
 * Browsers forget how far a box was scrolled when it moves to another place in the page, as it does when somebody
 * turns a phone or makes the window narrow. What was read comes back into the middle.
 */
export function useReadPlace(scroller: () => HTMLElement | null) {
  let read: Element | undefined
  let width = 0
  let noting: ReturnType<typeof setTimeout> | undefined

  function forget() {
    clearTimeout(noting)
    read = undefined
  }

  /** To be called after scrolling. */
  function note() {
    const element = scroller()
    clearTimeout(noting)
    if (!element?.isConnected) return
    // At its end, a chat shows what comes next. With another width, it has only moved there.
    if (!element.scrollTop) return element.clientWidth === width ? forget() : undefined
    // Looking each time would slow the scrolling down.
    noting = setTimeout(() => element.isConnected && (read = inMiddle(element)), 200)
  }

  /** To be called when the box or its content has another size. */
  function restore() {
    const element = scroller()
    if (!element?.isConnected) return
    if (element.clientWidth !== width && !element.scrollTop && read?.isConnected)
      read.scrollIntoView({ block: 'center', behavior: 'instant' })
    width = element.clientWidth
  }

  return { note, restore, forget }
}
