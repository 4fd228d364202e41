/** A double click on code selects all of it, to copy it. */
export function selectCode(event: MouseEvent): void {
  const code = (event.target as Element).closest('.code-highlight')
  if (!code) return
  event.stopPropagation()
  getSelection()?.selectAllChildren(code)
}
