import { formatTimeBasic } from '@/core/dates'
import { useRoot } from '@/core/root'
import { beginningOf } from '@/core/text'
import { hold } from '@/shared/controls/steady-presses'
import type { PoolMessage, ThreadTools } from '../tools/message-actions'

const longestText = 80
const toolVerbs: Record<string, string> = {
  reply: 'Reply to',
  edit: 'Edit',
  history: 'History of',
  delete: 'Delete',
}
const inEditor = '.thread-tool-edit'

const itemOf = (target: EventTarget | null) => (target as Element).closest<HTMLElement>('.msg-item')

/** Whether the Tab key moves the focus. Screen readers also move it, and must not be redirected. */
let isTabbing = false
window.addEventListener(
  'keydown',
  ({ key }) => {
    isTabbing = key === 'Tab'
    if (isTabbing) setTimeout(() => (isTabbing = false))
  },
  { capture: true },
)

/**
 * Gives access to messages and their tools by pointer, touch and keyboard. The whole thread is one stop of
 * the Tab key, because it may have thousands of messages: up and down move between messages, left and right
 * between the controls of one. A tool bar is filled when its message is pointed at or focused.
 */
export function useToolKeys({ ttStore, ttButtonHTML }: ThreadTools) {
  const root = useRoot()
  const filled = new WeakMap<Element, PoolMessage | undefined>()
  /** The message that had the keyboard focus last. */
  let current: HTMLElement | undefined
  /** The message whose tools were opened by a tap. */
  let opened: HTMLElement | null = null
  let pointed: PointerEvent | undefined

  /** Gives the author, the time and the beginning of a message. */
  function nameOf({ message }: PoolMessage, item: HTMLElement): string {
    const author = message.user_uid && root.knownUser(message.user_uid).fullName
    const content = item.querySelector('.msg-text .log-string') ?? item.querySelector('.msg-content') ?? item
    const words = content.textContent.replace(/\s+/g, ' ').trim()
    const start = words.length > longestText ? `${beginningOf(words, longestText)}…` : words
    return `${author ? `${author}, ` : ''}${formatTimeBasic(message.timestamp)}: ${start}`
  }

  function fill(item: HTMLElement | null) {
    const bar = item?.querySelector(':scope > .thread-tool-bar')
    if (!item || !bar) return
    const msg_id = Number(item.dataset.ttMsgId)
    const message = ttStore.msgPool.find((one) => one.msg_id === msg_id)
    if (filled.has(bar) && filled.get(bar) === message) return
    filled.set(bar, message)
    bar.innerHTML = ttButtonHTML(message?.options)
    if (!message) return
    const name = nameOf(message, item)
    item.setAttribute('aria-label', name)
    for (const tool of bar.querySelectorAll<HTMLElement>('[data-tt-option]'))
      tool.setAttribute('aria-label', `${toolVerbs[tool.dataset.ttOption!]} ${name}`)
  }

  /** Gives the tools of a message, then the controls in its content. */
  function pressablesOf(item: HTMLElement): HTMLElement[] {
    fill(item)
    const all = [...item.querySelectorAll<HTMLElement>('a[href], button:not(.msg-time), audio')]
    const isTool = (element: HTMLElement) => element.matches('[data-tt-option]')
    return [...all.filter(isTool), ...all.filter((element) => !isTool(element) && element.offsetParent)]
  }

  function focusItem(item?: HTMLElement) {
    if (!item) return
    current = item
    fill(item)
    item.tabIndex = -1
    item.focus()
  }

  function pressKey(event: KeyboardEvent) {
    const thread = event.currentTarget as HTMLElement
    const target = event.target as HTMLElement
    const { key, altKey, ctrlKey, metaKey, shiftKey } = event
    if (altKey || ctrlKey || metaKey || target.closest(inEditor)) return
    // From the edge of the thread, the browser itself moves the focus to the next element.
    if (key === 'Tab') {
      const edge = shiftKey ? thread : thread.querySelector<HTMLElement>('.thread-end')
      return edge?.focus({ preventScroll: true })
    }
    const item = itemOf(target)
    if (key === 'ArrowUp' || key === 'ArrowDown') {
      const items = [...thread.querySelectorAll<HTMLElement>('.msg-item')]
      focusItem(item ? items[items.indexOf(item) + (key === 'ArrowUp' ? -1 : 1)] : items.at(-1))
    } else if (item && (key === 'ArrowLeft' || key === 'ArrowRight')) {
      const pressables = pressablesOf(item)
      const next = pressables.indexOf(target) + (key === 'ArrowLeft' ? -1 : 1)
      if (next < 0) focusItem(item)
      else pressables[next]?.focus()
    } else if (item && item !== target && key === 'Escape') {
      focusItem(item)
    } else return
    event.preventDefault()
  }

  /** The Tab key enters at the message that had the focus last, or at the newest. */
  function enter(event: FocusEvent) {
    const thread = event.currentTarget as HTMLElement
    const from = event.relatedTarget as Element | null
    if (!isTabbing || thread.contains(from) || (event.target as Element).closest(inEditor)) return
    const isThere = current && thread.contains(current)
    focusItem(isThere ? current : [...thread.querySelectorAll<HTMLElement>('.msg-item')].at(-1))
  }

  function point(event: PointerEvent) {
    pointed = event
    fill(itemOf(event.target))
  }

  /** A tap opens the tools of a message, and the next one closes them. Scrolling does not count as a tap. */
  function tap(event: MouseEvent) {
    // A screen reader presses without a pointer.
    const isPointed = event.detail > 0
    if (isPointed && pointed?.pointerType !== 'touch') return
    // The composer shrinks when it loses the focus, so that the click may hit another element than the
    // finger.
    const target = (isPointed ? pointed! : event).target as Element
    const isTool = !!target.closest('.thread-tool-bar')
    if (!isTool && target.closest(`a, button, audio, ${inEditor}`)) return
    const item = isTool ? null : itemOf(target)
    // An attribute, because the class is overwritten when a read mark changes.
    opened?.removeAttribute('data-faux-hover')
    opened = item === opened ? null : item
    fill(opened)
    opened?.setAttribute('data-faux-hover', '')
    // Ignores a second tap, which would close the tools or press one that has appeared under the finger.
    if (opened)
      for (const element of [event.currentTarget as Element, ...opened.querySelectorAll('.thread-tool-bar')])
        hold(element)
  }

  return { pressKey, enter, point, tap }
}
