/**
 * Leads the keyboard and the finger to the tools of a message. The tools of thousands of messages
 * are no stops of the Tab key: from the thread, up and down go from message to message, left and right
 * through the tools of one.
 */
export function useToolKeys() {
  let touched: Element | null = null

  const toolsOf = (item?: Element | null) => [
    ...(item?.querySelectorAll<HTMLElement>(':scope > .thread-tool-bar [data-tt-option]') ?? []),
  ]

  function pressKey(event: KeyboardEvent) {
    const thread = event.currentTarget as HTMLElement
    const target = event.target as HTMLElement
    const isTool = target.matches('[data-tt-option]')
    if (event.altKey || event.ctrlKey || event.metaKey || (target !== thread && !isTool)) return

    let next: HTMLElement | undefined
    if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      const step = event.key === 'ArrowUp' ? -1 : 1
      const items = [...thread.querySelectorAll('.msg-item')]
      let index = isTool ? items.indexOf(target.closest('.msg-item')!) + step : items.length - 1
      while (items[index] && !toolsOf(items[index]).length) index += step
      next = toolsOf(items[index])[0]
    } else if (isTool && (event.key === 'ArrowLeft' || event.key === 'ArrowRight')) {
      const tools = toolsOf(target.closest('.msg-item'))
      next = tools[tools.indexOf(target) + (event.key === 'ArrowLeft' ? -1 : 1)]
    } else if (isTool && event.key === 'Escape') {
      next = thread
    } else return
    event.preventDefault()
    next?.focus()
  }

  function touch(event: TouchEvent) {
    touched?.classList.remove('faux-hover')
    touched = (event.target as Element).closest('.msg-item')
    touched?.classList.add('faux-hover')
  }

  return { pressKey, touch }
}
