/** Safari does not keep the scroll position when content changes; other browsers do. */
const isNeeded = !globalThis.CSS?.supports?.('overflow-anchor', 'auto')

/** Gives the element in the middle of the scroller: a whole message, but not the day around it. */
function inMiddle(scroller: HTMLElement): Element | undefined {
  const { left, top, width, height } = scroller.getBoundingClientRect()
  const content = scroller.firstElementChild!.firstElementChild
  // If the middle is in the gap between two messages, the point below it is used. Toasts can cover both
  // points.
  return [0, 12]
    .flatMap((offset) => document.elementsFromPoint(left + width / 2, top + height / 2 + offset))
    .findLast(
      (candidate) =>
        candidate !== content && content?.contains(candidate) && candidate.clientHeight < height / 2,
    )
}

/**
 * Keeps the visible messages in their place when a chat grows below them. Messages that are added above move
 * nothing, because the scroller counts from its end.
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
    // The content may have grown since the last call.
    keep()
    const found = inMiddle(element)
    if (!found) return
    anchor = found
    below = roomBelow(found)
  }

  /** To be called when the size of the content has changed, before it is painted. */
  function keep() {
    const element = isNeeded && scroller()
    if (!element || !anchor?.isConnected) return
    const growth = roomBelow(anchor) - below
    below += growth
    // At the very end a chat follows new messages.
    if (growth && Math.abs(element.scrollTop) >= 2) element.scrollTop -= growth * sign
  }

  return { note, keep }
}

/**
 * Restores the place in a chat when its box moves within the page, because browsers then reset the scroll
 * position. This happens when the user turns a phone or narrows the window. The message that was in the
 * middle returns there.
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
    // At its end a chat follows new messages, so there is no place to keep. If the width has changed, the
    // browser has only reset the position.
    if (!element.scrollTop) return element.clientWidth === width ? forget() : undefined
    // Waits until the scrolling pauses, because a look-up for each event would slow it down.
    noting = setTimeout(() => element.isConnected && (read = inMiddle(element)), 200)
  }

  /** To be called when the size of the box or its content has changed. */
  function restore() {
    const element = scroller()
    if (!element?.isConnected) return
    if (element.clientWidth !== width && !element.scrollTop && read?.isConnected)
      read.scrollIntoView({ block: 'center', behavior: 'instant' })
    width = element.clientWidth
  }

  return { note, restore, forget }
}
