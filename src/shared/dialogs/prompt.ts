import { watch } from 'vue'
import { clickGap } from '@/core/document-root'
import { isReadyFor, loadSanitizer, sanitizeHTML } from '@/core/sanitize'
import { processHtmlTags } from '@/core/text'
import { focusAgain, isTyping, keepFocusInside } from '../controls/focus'

export interface PromptOptions {
  /**
   * Name of the affected list entry, as plain text, because another entry can have moved under the finger.
   */
  about?: string | null
  yesText?: string
  /** False leaves out the "no" button. */
  noText?: string | false
  subTextTag?: string | null
  afterButtonText?: string
  /** Makes the "yes" button red, because it deletes something. */
  destructive?: boolean
  /** Escape or a press beside the question dismisses it without an answer, because "no" has an effect, too. */
  escapes?: boolean
  /** When this is no longer true, the text of `outdated` replaces the question. */
  while?: () => unknown
  outdated?: string
}

export interface YesNoHandle {
  $inner: HTMLElement
  yes(handler: () => unknown): YesNoHandle
  no(handler: () => unknown): YesNoHandle
  /** Resolves to true after "yes" and to false after any other end of the question. */
  answer: Promise<boolean>
}

export interface OkHandle {
  $inner: HTMLElement
  ok(handler: () => unknown): YesNoHandle
}

/** One small dialog at a time over the whole window. */
export interface PromptService {
  yesNo(title: string, text?: string, options?: PromptOptions): YesNoHandle
  ok(title: string, text?: string, options?: PromptOptions & { okText?: string }): OkHandle
  /** Resolves to undefined when the question is dismissed. */
  deviceFile(): Promise<'camera' | 'photos' | undefined>
  dismiss(): void
  visibility(show?: boolean): void
}

const container = document.createElement('div')
container.className = 'prompt-outer'
container.addEventListener('click', ({ target }) => {
  if (target === container && shown?.content.dataset.escapes) Prompt.dismiss()
})

interface Shown {
  content: HTMLElement
  /** Ends the question without an answer. */
  end(): void
}

/**
 * Delay before a button gets the focus (ms), so that a key pressed twice does not answer an unread question.
 */
const readingTime = 500

/** The question that is open now. */
let shown: Shown | undefined
let lastFocus: HTMLElement | null = null

/**
 * Sanitises markup of the caller. It can contain user texts, so only the prompt's own buttons can have
 * actions.
 */
const safe = (markup: string) =>
  sanitizeHTML(markup, { allowActions: false, allowCheckboxes: true, ADD_ATTR: ['target'] })

/** Gives the action of the pressed button. */
const actionOf = ({ target }: Event, name: 'action' | 'source') =>
  (target as Element).closest(`[data-${name}]:not(:disabled)`)?.getAttribute(`data-${name}`)

/**
 * Replaces the last dialog at once. The new one is drawn when the sanitiser that its markup needs is loaded.
 */
function open(draw: () => string, given: string[], end: () => void): HTMLElement {
  clickGap()
  // A user who is typing would answer with the next key, so no button gets the focus; Tab reaches them.
  const wasTyping = isTyping()
  if (shown) shown.end()
  else lastFocus = document.activeElement as HTMLElement | null
  const content = document.createElement('div')
  content.setAttribute('role', 'alertdialog')
  content.setAttribute('aria-modal', 'true')
  content.tabIndex = -1
  shown = { content, end }
  container.classList.remove('remove')
  container.replaceChildren()

  function show() {
    if (shown?.content !== content) return
    content.innerHTML = draw()
    content.setAttribute('aria-label', content.querySelector('h2')?.textContent || 'Choose')
    container.replaceChildren(content)
    document.body.append(container)
    // The key press that opened the question must not answer it.
    content.focus()
    if (wasTyping) return
    setTimeout(() => {
      if (document.activeElement !== content) return
      // For a deletion "no" gets the focus, so that a second Enter deletes nothing.
      const harmless = content.querySelector<HTMLElement>('[data-action="yes"]:not(.red)')
      ;(harmless ?? content.querySelector<HTMLElement>('[data-action], [data-source]'))?.focus()
    }, readingTime)
  }

  if (isReadyFor(given.join())) show()
  else
    void loadSanitizer().then((isLoaded) => {
      if (shown?.content !== content) return
      if (isLoaded) return show()
      Prompt.dismiss()
      Prompt.ok('The connection was lost', 'Please try again.')
    })
  return content
}

function close(content: HTMLElement): void {
  if (shown?.content !== content) return
  shown = undefined
  container.replaceChildren()
  container.remove()
  container.classList.remove('remove')
  // The answer may have moved the focus to a text field, which keeps it.
  if (lastFocus && !isTyping()) focusAgain(lastFocus)
}

/** Escape answers "no", Enter presses the focused button. Both work wherever the focus was before. */
function answerByKeys(event: KeyboardEvent): void {
  if (!shown?.content.isConnected || shown.content.inert) return
  const { content } = shown
  // The toast of an incoming call is above the question and handles its own keys.
  if (document.activeElement?.closest('.call-toast')) return
  if (!content.contains(event.target as Node)) content.focus()
  keepFocusInside(event, content)
  const isHeld = event.repeat && ['Enter', ' ', 'Escape'].includes(event.key)
  if (!isHeld && event.key !== 'Escape') return
  event.stopPropagation()
  // A key that is still held was pressed before the question opened.
  if (isHeld) return event.preventDefault()
  if (content.dataset.escapes) return Prompt.dismiss()
  content
    .querySelector<HTMLElement>('[data-action="no"], [data-source="cancel"], [data-action="yes"]')
    ?.click()
}
document.addEventListener('keydown', answerByKeys, { capture: true })

/** A text field that gets the focus below a question gets it again after the answer. */
document.addEventListener('focusin', ({ target }) => {
  if (isTyping() && shown?.content.contains(target as Node) === false) lastFocus = target as HTMLElement
})

const yesNo: PromptService['yesNo'] = (title, text = '', options = {}) => {
  const { yesText = 'Yes', noText = 'No', subTextTag = 'p', afterButtonText = '', destructive } = options
  const about = options.about ? `<p class="about">${processHtmlTags(options.about)}</p>` : ''
  const button = (action: string, kind: string, label: string) =>
    `<button type="button" class="${kind}ellipsis" data-action="${action}" data-qe-old="action:prompt:${action}"><span>${safe(label)}</span></button>`
  const body = text && (subTextTag ? `<${subTextTag}>${text}</${subTextTag}>` : text)
  const draw = () =>
    `<h2>${safe(title || 'Are you sure?')}</h2>${about}${safe(body)}<div class="button-group">` +
    (typeof noText === 'string' ? button('no', 'greytext line ', noText) : '') +
    `${button('yes', destructive ? 'red ' : '', yesText)}</div>${afterButtonText ? `<p>${safe(afterButtonText)}</p>` : ''}`

  let settle!: (isYes: boolean) => void
  const answer = new Promise<boolean>((resolve) => (settle = resolve))
  const handlers: Record<string, () => unknown> = {}
  const given = [title, body, afterButtonText, yesText, noText || '']
  const content = open(draw, given, () => {
    settle(false)
    unfollow?.()
  })
  if (options.escapes) content.dataset.escapes = 'true'
  const unfollow =
    options.while &&
    watch(
      () => !options.while!(),
      (isOver) => {
        if (!isOver) return
        if (options.outdated) Prompt.ok(options.outdated)
        else Prompt.dismiss()
      },
    )
  content.addEventListener('click', (event) => {
    const action = actionOf(event, 'action')
    if ((action !== 'yes' && action !== 'no') || shown?.content !== content) return
    unfollow?.()
    settle(action === 'yes')
    handlers[action]?.()
    if (shown?.content === content) Prompt.dismiss()
  })

  const setter = (action: string) => (handler: () => unknown) => {
    if (typeof handler === 'function') handlers[action] = handler
    return handle
  }
  const handle: YesNoHandle = { $inner: content, yes: setter('yes'), no: setter('no'), answer }
  return handle
}

export const Prompt: PromptService = {
  yesNo,

  ok(title, text, { okText = 'OK', ...options } = {}) {
    const handle = yesNo(title, text, { ...options, yesText: okText, noText: false })
    return { $inner: handle.$inner, ok: handle.yes }
  },

  deviceFile: () =>
    new Promise((resolve) => {
      const button = (source: string, qe: string, look: string, label: string) =>
        `<button type="button" class="${look}" data-source="${source}" data-qe-old="action:prompt:${qe}">${label}</button>`
      const draw = () =>
        `<div class="button-group sources">${button('camera', 'take-photo', 'navy line', '<i class="icon-camera"></i>Take Photo')}` +
        `${button('photos', 'from-library', 'navy line', '<i class="icon-photo"></i>From Library')}` +
        `${button('cancel', 'cancel', 'greytext line small', 'Cancel')}</div>`
      const content = open(draw, [], () => resolve(undefined))
      content.addEventListener('click', (event) => {
        const source = actionOf(event, 'source')
        if (!source) return
        clickGap()
        close(content)
        resolve(source === 'camera' || source === 'photos' ? source : undefined)
      })
    }),

  dismiss() {
    if (!shown) return
    const { content, end } = shown
    clickGap()
    end()
    // Keeps the keyboard from answering a second time.
    content.inert = true
    container.classList.add('remove')
    setTimeout(close, 90, content)
  },

  visibility(show = true) {
    container.style.display = show ? '' : 'none'
  },
}

/** Lets a question be answered with yes only while its checkbox is ticked. */
export function casesAnyClaimedEnhancePrompt({ $inner }: Pick<YesNoHandle, '$inner'>): void {
  const isTicked = () => !!$inner.querySelector<HTMLInputElement>('input[type="checkbox"]')?.checked
  const judge = () => {
    const yes = $inner.querySelector<HTMLButtonElement>('[data-action="yes"]')
    if (yes) yes.disabled = !isTicked()
  }
  judge()
  $inner.addEventListener('change', judge)
  // The question may be drawn later.
  new MutationObserver(judge).observe($inner, { childList: true })
}
