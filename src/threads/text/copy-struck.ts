const mark = '~~'

/** Gives the part of a text that is selected. */
function selectedPart(selected: Range, text: Element): Range {
  const part = selected.cloneRange()
  if (!text.contains(part.startContainer)) part.setStart(text, 0)
  if (!text.contains(part.endContainer)) part.setEnd(text, text.childNodes.length)
  return part
}

/**
 * Copies struck text with its marks, because a cancelled dose would otherwise look valid where it is pasted.
 */
function copyStruck(event: ClipboardEvent): void {
  const selection = getSelection()
  if (!selection?.rangeCount) return
  const selected = selection.getRangeAt(0)
  const struck = [...document.querySelectorAll('.strike')].filter(
    (text) => selected.intersectsNode(text) && `${selectedPart(selected, text)}`,
  )
  if (!struck.length) return

  // Puts the marks into the page for a moment, because only the browser knows how to copy the lines of a
  // selection.
  const marks = struck.flatMap((text) => {
    const [begin, end] = [new Text(mark), new Text(mark)]
    if (!text.contains(selected.startContainer)) text.prepend(begin)
    if (!text.contains(selected.endContainer)) text.append(end)
    return [begin, end]
  })
  const isWithin = (edge: Node) => struck.some((text) => text.contains(edge))
  const before = isWithin(selected.startContainer) ? mark : ''
  const after = isWithin(selected.endContainer) ? mark : ''
  event.clipboardData!.setData('text/plain', before + selection.toString() + after)
  event.preventDefault()
  for (const one of marks) one.remove()
}

document.addEventListener('copy', copyStruck)
