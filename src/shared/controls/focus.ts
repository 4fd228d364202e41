const stops = 'a[href], button, input, select, textarea, [contenteditable="true"], [tabindex]'

const canBeReached = (element: HTMLElement) =>
  element.tabIndex >= 0 &&
  !element.matches(':disabled, [inert] *') &&
  element.checkVisibility({ visibilityProperty: true })

/** A screen that has finished loading takes the focus from nobody who is typing by then, for example in the search. */
export const isTyping = (): boolean =>
  !!document.activeElement?.matches('input, textarea, select, [contenteditable="true"]')

export const focusFirstIn = (element: Element): void =>
  [...element.querySelectorAll<HTMLElement>(stops)].find(canBeReached)?.focus()

/** Keeps the Tab key inside a dialog: after its last control comes its first. */
export function keepFocusInside(event: KeyboardEvent, element = event.currentTarget as HTMLElement): void {
  if (event.key !== 'Tab') return
  const reachable = [...element.querySelectorAll<HTMLElement>(stops)].filter(canBeReached)
  const [first, last] = [reachable[0], reachable.at(-1)]
  const active = document.activeElement
  const isAtEdge = event.shiftKey ? active === first || active === element : active === last
  if (first && !isAtEdge) return
  event.preventDefault()
  ;(event.shiftKey ? last : first)?.focus()
}
