/**
 * Handles a click on the link of a row that opens its record by itself. With a modifier key, the browser
 * opens the link in a new tab or window.
 */
export function pressRowLink(event: MouseEvent): void {
  if (event.ctrlKey || event.metaKey || event.shiftKey) event.stopPropagation()
  else event.preventDefault()
}
