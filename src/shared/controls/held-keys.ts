import { deedOf, pressTime, nextPressTime } from './steady-presses'

interface Press {
  key: string
  target: Element
  time: number
  /** What it does there: in a text that may be the choice of a colleague from a list. */
  deed: string | null
}

const texts = 'input, textarea, [contenteditable]'

/**
 * A key that is held was pressed once, and for what had the focus then: it presses no button again and again, answers no
 * question that comes meanwhile, sends no form and closes nothing else. Only text takes more of it. Nor does whoever
 * presses it once too often mean what has the focus by then, or does something else. Whoever goes on writing has not seen
 * the question that took the focus: their blanks press no button.
 */
export function tameHeldKeys(): void {
  let first: Press | undefined
  let isDown = false
  let wroteAt = -Infinity

  function judge(event: KeyboardEvent) {
    const { key, repeat, timeStamp: time } = event
    if (!['Enter', ' ', 'Escape'].includes(key)) {
      wroteAt = key.length === 1 ? time : -Infinity
      return void (first = undefined)
    }
    isDown = true
    const target = event.target as Element
    const isText = target.matches(texts)
    const hasLines = target.matches('textarea, [contenteditable]')
    const deed = isText ? target.getAttribute('aria-activedescendant') : deedOf(target)
    // Whoever ends a message with a colleague sends it soon after choosing them.
    const limit = hasLines && target === first?.target ? pressTime : nextPressTime
    const isSecond =
      (key === 'Enter' || (key === ' ' && !isText)) &&
      first?.key === key &&
      time - first.time < limit &&
      (target !== first.target || deed !== first.deed)
    const isWriting = key !== 'Escape' && target.matches('button') && time - wroteAt < nextPressTime
    if (isWriting) wroteAt = time
    if (!repeat && !isSecond && !isWriting) return void (first = { key, target, time, deed })
    // Whoever presses it again and again has not looked up yet.
    if (isSecond) first!.time = time
    const takesMore = key === ' ' || (key === 'Enter' && hasLines)
    if (repeat && takesMore && target === first?.target) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('keydown', judge, { capture: true })
  window.addEventListener('keyup', () => (isDown = false), { capture: true })
  // Passwords are also filled in without a key.
  window.addEventListener('input', () => isDown || (first = undefined), { capture: true })
}
