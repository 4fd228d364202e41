import { isTyping } from './focus'

/** Fields that take words. */
const fields = '[contenteditable="true"], textarea, input:not([type]), [type="text"], [type="search"]'

/** So long somebody waits for what they have asked for (ms). */
const patience = 10_000

/** Whoever is typing makes shorter pauses (ms): their blanks and Enters press nothing. */
const typingPause = 1000

/**
 * Whoever has pressed "Message" or "Share" writes on at once, and the answer may take a while. What they type until
 * then goes to the field that takes the focus with the answer: otherwise "Do not give potassium" becomes "give
 * potassium". Enter does not send what they have not seen.
 */
export function keepEarlyLetters(): void {
  let letters = ''
  let lastKey = -Infinity
  /** Since somebody wrote last they have asked for something. */
  let isAwaiting = false

  function ask() {
    letters = ''
    isAwaiting = true
  }

  function pressKey(event: KeyboardEvent) {
    const { key, timeStamp, repeat, isComposing, altKey, ctrlKey, metaKey } = event
    if (isComposing || altKey || ctrlKey || metaKey || key === 'Shift') return
    if (isTyping()) {
      letters = ''
      isAwaiting = key === 'Enter'
      return
    }
    const isInWords = !!letters && timeStamp - lastKey < typingPause
    if (key === 'Backspace') letters = letters.slice(0, -1)
    else if (key.length > 1 ? key !== 'Enter' || !isInWords : key === ' ' && !isInWords) return ask()
    else if (isAwaiting && !repeat) letters += key === 'Enter' ? ' ' : key
    lastKey = timeStamp
    if (!isInWords || (key !== ' ' && key !== 'Enter')) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }

  function giveTo({ target, timeStamp }: FocusEvent) {
    if (!letters || timeStamp - lastKey > patience || !(target as Element).matches(fields)) return
    const early = letters
    letters = ''
    // Whoever gives a field the focus sets its caret next.
    queueMicrotask(
      () => document.activeElement === target && document.execCommand('insertText', false, early),
    )
  }

  window.addEventListener('pointerdown', ask, { capture: true })
  window.addEventListener('keydown', pressKey, { capture: true })
  document.addEventListener('focusin', giveTo)
}
