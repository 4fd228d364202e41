import type { ThreadTools } from '../tools/message-actions'

const itemOf = (target: EventTarget | null) => (target as Element).closest<HTMLElement>('.msg-item')

/**
 * Leads pointer, finger and keyboard to the tools of a message. A bar is filled when its message is
 * looked at, and its tools are no stops of the Tab key, since there are thousands: from the thread, up and
 * down go from message to message, left and right through the tools of one.
 */
export function useToolKeys({ ttStore, ttButtonHTML }: ThreadTools) {
  const filled = new WeakMap<Element, string>()
  let touched: HTMLElement | null = null

  function fill(item: HTMLElement | null) {
    const bar = item?.querySelector(':scope > .thread-tool-bar')
    if (!item || !bar) return
    const msg_id = Number(item.dataset.ttMsgId)
    const markup = ttButtonHTML(ttStore.msgPool.find((message) => message.msg_id === msg_id)?.options)
    if (filled.get(bar) === markup) return
    filled.set(bar, markup)
    bar.innerHTML = markup
  }

  function toolsOf(item: HTMLElement | null) {
    fill(item)
    return [...(item?.querySelectorAll<HTMLElement>(':scope > .thread-tool-bar [data-tt-option]') ?? [])]
  }

  function pressKey(event: KeyboardEvent) {
    const thread = event.currentTarget as HTMLElement
    const target = event.target as HTMLElement
    const isTool = target.matches('[data-tt-option]')
    if (event.altKey || event.ctrlKey || event.metaKey || (target !== thread && !isTool)) return

    let next: HTMLElement | undefined
    if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      const step = event.key === 'ArrowUp' ? -1 : 1
      const items = [...thread.querySelectorAll<HTMLElement>('.msg-item')]
      let index = isTool ? items.indexOf(itemOf(target)!) + step : items.length - 1
      while (items[index] && !toolsOf(items[index]!).length) index += step
      next = toolsOf(items[index] ?? null)[0]
    } else if (isTool && (event.key === 'ArrowLeft' || event.key === 'ArrowRight')) {
      const tools = toolsOf(itemOf(target))
      next = tools[tools.indexOf(target) + (event.key === 'ArrowLeft' ? -1 : 1)]
    } else if (isTool && event.key === 'Escape') {
      next = thread
    } else return
    event.preventDefault()
    next?.focus()
  }

  const point = (event: PointerEvent) => fill(itemOf(event.target))

  function touch(event: TouchEvent) {
    touched?.classList.remove('faux-hover')
    touched = itemOf(event.target)
    fill(touched)
    touched?.classList.add('faux-hover')
  }

  return { pressKey, touch, point }
}
