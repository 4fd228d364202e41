/** Selects a whole piece of code on a double click, so that the user can copy it. */
export function selectCode(event: MouseEvent): void {
  const code = (event.target as Element).closest('.code-highlight')
  if (!code) return
  event.stopPropagation()
  getSelection()?.selectAllChildren(code)
}
