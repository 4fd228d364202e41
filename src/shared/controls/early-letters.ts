import { isTyping } from './focus'
import { pressable } from './steady-presses'

/** Fields that take words. Addresses are no such thing. */
const fields =
  '[contenteditable="true"], textarea, input:not([type]), [type="text"], [type="search"], [type="password"]'

/** So long somebody waits for what they have asked for (ms). */
const patience = 10_000

/** Whoever is typing makes shorter pauses (ms): their blanks and Enters press nothing. */
const typingPause = 1000

const modifiers = ['Shift', 'Control', 'Alt', 'AltGraph', 'Meta']

/** Since somebody wrote last they have asked for something. */
let isAwaiting = false

/** Where somebody is writing. What takes the focus away by itself may give it back, and no word is missing then. */
let interrupted: Element | null = null

/** What had the focus when somebody pressed last. A field that has got it since was what they wanted. */
let leftField: Element | null = null

/**
 * Some buttons leave the focus in the text, so that whoever is writing goes on. When a page or a dialog opens, what is
 * typed until it is there is not meant for that text.
 */
export function awaitField(): void {
  if (isTyping() && document.activeElement === leftField) (leftField as HTMLElement).blur()
  isAwaiting = true
  interrupted = null
}

/**
 * Whoever has pressed "Message" or "Share" writes on at once, and the answer may take a while. What they type until
 * then goes to the field that takes the focus with the answer: otherwise "Do not give potassium" becomes "give
 * potassium". Enter does not send what they have not seen.
 */
export function keepEarlyLetters(): void {
  let letters = ''
  let lastKey = -Infinity

  function forget(asksNow: boolean) {
    letters = ''
    isAwaiting = asksNow
    interrupted = null
  }

  function pressKey(event: KeyboardEvent) {
    const { key, timeStamp, repeat, isComposing, altKey, ctrlKey, metaKey } = event
    if (isComposing) return
    const isShortcut = (altKey || ctrlKey || metaKey) && !event.getModifierState('AltGraph')
    if (isTyping()) {
      forget(key === 'Enter')
      const text = document.activeElement!
      if (key.length === 1 && !isShortcut && text.matches(fields)) [interrupted, lastKey] = [text, timeStamp]
      return
    }
    if (modifiers.includes(key)) return
    const isInWords = (!!letters || !!interrupted) && !isShortcut && timeStamp - lastKey < typingPause
    const isPress = ['Enter', ' ', 'Tab', 'Escape'].includes(key)
    if (isShortcut || key === 'Escape' || (isPress && !isInWords)) return forget(true)
    // The next field is not there yet, either: what is meant for it would come into the first.
    if (key === 'Tab') isAwaiting = false
    else if (key === 'Backspace') letters = letters.slice(0, -1)
    else if ((isAwaiting || interrupted) && !repeat && (isPress || key.length === 1))
      letters += key === 'Enter' ? ' ' : key
    // Whoever presses it again and again goes through the page.
    if (key !== 'Tab') lastKey = timeStamp
    if (!isPress) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }

  function giveTo({ target, timeStamp }: FocusEvent) {
    if (!letters || !isTyping()) return
    if (interrupted && interrupted !== target) return forget(false)
    // An Enter at the end of a password is no part of it.
    const early = (target as Element).matches('[type="password"]') ? letters.trimEnd() : letters
    letters = ''
    if (timeStamp - lastKey > patience || !(target as Element).matches(fields)) return
    // Whoever gives a field the focus sets its caret next.
    queueMicrotask(
      () => document.activeElement === target && document.execCommand('insertText', false, early),
    )
  }

  function press({ target }: Event) {
    leftField = document.activeElement
    // Whoever presses twice hits what has come, and still waits for the field.
    forget(isAwaiting || !!(target as Element).closest(`${pressable}, :disabled`))
  }
  window.addEventListener('pointerdown', press, { capture: true })
  // Whoever goes back, or comes by a notification, writes to somebody else.
  for (const name of ['popstate', 'blur']) window.addEventListener(name, () => forget(false))
  window.addEventListener('keydown', pressKey, { capture: true })
  document.addEventListener('focusin', giveTo)
}
