const stops = 'a[href], button, input, select, textarea, [contenteditable="true"], [tabindex]'

const texts = 'input:not([readonly]), textarea, select, [contenteditable="true"]'

const canBeReached = (element: HTMLElement) =>
  (element.tabIndex >= 0 || element.isContentEditable) &&
  !element.matches(':disabled, [inert] *') &&
  element.checkVisibility({ visibilityProperty: true })

/** A screen that has finished loading takes the focus from nobody who is typing by then, for example in the search. */
export const isTyping = (): boolean => !!document.activeElement?.matches(texts)

export const focusFirstIn = (element: Element): void =>
  [...element.querySelectorAll<HTMLElement>(stops)].find(canBeReached)?.focus()

function headingIn(element: Element): HTMLElement | undefined {
  const headings = element.querySelectorAll<HTMLElement>('h1, [role="heading"][aria-level="1"]')
  return [...headings].find((heading) => !heading.closest('[inert]') && heading.checkVisibility())
}

/** The dialog on top, or the heading of the screen. */
function placeToGoOn(): HTMLElement | null {
  const dialog = [...document.querySelectorAll<HTMLElement>('[aria-modal="true"]:not([inert])')].at(-1)
  const main = document.querySelector('main')
  return dialog ?? (main && (headingIn(main) ?? main))
}

/** Screen readers read on from here. */
function goOnAt(place: HTMLElement): void {
  place.tabIndex = -1
  place.focus({ preventScroll: true })
}

/** Gives the focus a new place if what had it is gone or out of reach. */
export function rescueFocus(): void {
  const active = document.activeElement
  if (active && active !== document.body && !active.closest('[inert]')) return
  const place = placeToGoOn()
  if (place) goOnAt(place)
}

/** Whether there is a heading to go on at. */
export function focusHeadingIn(element: Element): boolean {
  const heading = headingIn(element)
  if (heading) goOnAt(heading)
  return !!heading
}

let lastFocus: HTMLElement | undefined

/** What has the focus, or had it until it was taken away. */
export const focusedLast = (): HTMLElement | undefined =>
  document.activeElement === document.body ? lastFocus : (document.activeElement as HTMLElement)

export function setCaretAtEnd(text: HTMLElement): void {
  const { childNodes, lastChild } = text
  // A last line break ends the line in which one writes.
  getSelection()!.collapse(text, childNodes.length - (lastChild?.nodeName === 'BR' ? 1 : 0))
}

/** Leads somebody back to where they were. What they have pressed or written in since may have taken the caret, too. */
export function focusAgain(element: HTMLElement): void {
  const hasCaret = element.contains(getSelection()!.anchorNode)
  element.focus({ preventScroll: true })
  if (element.isContentEditable && !hasCaret) setCaretAtEnd(element)
}

/**
 * Keyboard and screen readers go on at the heading when what had the focus is gone: a page that was left, a button that
 * has done its work. Browsers tell nobody, but what is gone has no size.
 */
export function catchLostFocus(): void {
  const watcher = new ResizeObserver(([entry]) => {
    if (!entry!.target.isConnected) rescueFocus()
  })
  document.addEventListener('focusin', ({ target }) => {
    watcher.disconnect()
    watcher.observe(target as Element)
  })
  document.addEventListener('focusout', ({ target }) => {
    lastFocus = target as HTMLElement
  })
}

/** Keeps the Tab key inside a dialog: after its last control comes its first. */
export function keepFocusInside(event: KeyboardEvent, element = event.currentTarget as HTMLElement): void {
  if (event.key !== 'Tab') return
  const reachable = [...element.querySelectorAll<HTMLElement>(stops)].filter(canBeReached)
  const [first, last] = [reachable[0], reachable.at(-1)]
  const active = document.activeElement
  const isAtEdge = event.shiftKey ? active === first || active === element : active === last
  if (first && !isAtEdge) return
  event.preventDefault()
  // A call rings above every dialog.
  const call = [...document.querySelectorAll<HTMLElement>('.call-toast button')]
  ;(event.shiftKey ? (call.at(-1) ?? last) : (call[0] ?? first))?.focus()
}
