/**
 * For the link in a row that opens its record by itself: with a modifier key the browser opens a tab or a window
 * of its own.
 */
export function pressRowLink(event: MouseEvent): void {
  if (event.ctrlKey || event.metaKey || event.shiftKey) event.stopPropagation()
  else event.preventDefault()
}
