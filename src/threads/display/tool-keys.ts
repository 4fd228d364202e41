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

/** Whether the focus moves because of the Tab key: screen readers set it themselves, and know where they want it. */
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
 * Leads pointer, finger and keyboard to messages and their tools. There are thousands of both, so that a thread is one
 * stop of the Tab key: up and down go from message to message, left and right through what can be pressed in one. A
 * bar is filled when its message is looked at.
 */
export function useToolKeys({ ttStore, ttButtonHTML }: ThreadTools) {
  const root = useRoot()
  const filled = new WeakMap<Element, PoolMessage | undefined>()
  /** Where the keyboard was last. */
  let current: HTMLElement | undefined
  /** Its tools were opened by a tap. */
  let opened: HTMLElement | null = null
  let pointed: PointerEvent | undefined

  /** Who wrote it, when, and how it begins. */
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

  /** The tools of a message, then what it holds itself. */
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
    // From its edge the browser itself goes on to what stands beside the thread.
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

  /** Whoever comes with the Tab key arrives at the message where they were, or at the newest. */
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

  /** A tap opens the tools of a message, and the next one closes them; to scroll is no tap. */
  function tap(event: MouseEvent) {
    // A screen reader presses without a pointer.
    const isPointed = event.detail > 0
    if (isPointed && pointed?.pointerType !== 'touch') return
    // The composer gets lower when it loses the focus, and the click arrives at what is there then.
    const target = (isPointed ? pointed! : event).target as Element
    const isTool = !!target.closest('.thread-tool-bar')
    if (!isTool && target.closest(`a, button, audio, ${inEditor}`)) return
    const item = isTool ? null : itemOf(target)
    // No class: that of a message is written anew when somebody has read it.
    opened?.removeAttribute('data-faux-hover')
    opened = item === opened ? null : item
    fill(opened)
    opened?.setAttribute('data-faux-hover', '')
    // Whoever taps twice neither closes them nor presses one that has come under the finger.
    if (opened)
      for (const element of [event.currentTarget as Element, ...opened.querySelectorAll('.thread-tool-bar')])
        hold(element)
  }

  return { pressKey, enter, point, tap }
}
