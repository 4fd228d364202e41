const stops = 'a[href], button, input, select, textarea, [contenteditable="true"], [tabindex]'

const texts = 'input:not([readonly]), textarea, select, [contenteditable="true"]'

const canBeReached = (element: HTMLElement) =>
  (element.tabIndex >= 0 || element.isContentEditable) &&
  !element.matches(':disabled, [inert] *') &&
  element.checkVisibility({ visibilityProperty: true })

/** Whether the user is typing in a field, which then keeps the focus when a screen has finished loading. */
export const isTyping = (): boolean => !!document.activeElement?.matches(texts)

export const focusFirstIn = (element: Element): void =>
  [...element.querySelectorAll<HTMLElement>(stops)].find(canBeReached)?.focus()

function headingIn(element: Element): HTMLElement | undefined {
  const headings = element.querySelectorAll<HTMLElement>('h1, [role="heading"][aria-level="1"]')
  return [...headings].find((heading) => !heading.closest('[inert]') && heading.checkVisibility())
}

/** Gives the dialog on top, or the heading of the screen. */
function placeToGoOn(): HTMLElement | null {
  const dialog = [...document.querySelectorAll<HTMLElement>('[aria-modal="true"]:not([inert])')].at(-1)
  const main = document.querySelector('main')
  return dialog ?? (main && (headingIn(main) ?? main))
}

/** Moves the focus to an element, from which screen readers read on. */
function goOnAt(place: HTMLElement): void {
  place.tabIndex = -1
  place.focus({ preventScroll: true })
}

/** Moves the focus to the top dialog or the heading if the focused element is removed or inert. */
export function rescueFocus(): void {
  const active = document.activeElement
  if (active && active !== document.body && !active.closest('[inert]')) return
  const place = placeToGoOn()
  if (place) goOnAt(place)
}

/** Focuses the heading in an element. Gives whether there is one. */
export function focusHeadingIn(element: Element): boolean {
  const heading = headingIn(element)
  if (heading) goOnAt(heading)
  return !!heading
}

let lastFocus: HTMLElement | undefined

/** Gives the element that has the focus, or the last one that had it. */
export const focusedLast = (): HTMLElement | undefined =>
  document.activeElement === document.body ? lastFocus : (document.activeElement as HTMLElement)

export function setCaretAtEnd(text: HTMLElement): void {
  const { childNodes, lastChild } = text
  // A final line break only ends the last line, so the caret goes before it.
  getSelection()!.collapse(text, childNodes.length - (lastChild?.nodeName === 'BR' ? 1 : 0))
}

/**
 * Moves the focus back to an element. The caret goes to the end of its text, unless it is in the element
 * already.
 */
export function focusAgain(element: HTMLElement): void {
  const hasCaret = element.contains(getSelection()!.anchorNode)
  element.focus({ preventScroll: true })
  if (element.isContentEditable && !hasCaret) setCaretAtEnd(element)
}

/**
 * Moves the focus to the heading when the focused element is removed, such as the button of a closed page.
 * Browsers send no event for this, but a removed element loses its size.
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
  // The toast of an incoming call is above every dialog, so Tab reaches its buttons, too.
  const call = [...document.querySelectorAll<HTMLElement>('.call-toast button')]
  ;(event.shiftKey ? (call.at(-1) ?? last) : (call[0] ?? first))?.focus()
}
