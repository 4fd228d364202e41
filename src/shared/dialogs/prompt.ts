import { clickGap } from '@/core/document-root'
import { sanitizeHTML } from '@/core/sanitize'
import { keepFocusInside } from '../controls/focus'

export interface PromptOptions {
  yesText?: string
  /** Anything but a text leaves the no button out. */
  noText?: string | false
  subTextTag?: string | null
  afterButtonText?: string
  /** Yes deletes something: its button is red. */
  destructive?: boolean
}

export interface YesNoHandle {
  $inner: HTMLElement
  yes(handler: () => unknown): YesNoHandle
  no(handler: () => unknown): YesNoHandle
}

export interface OkHandle {
  $inner: HTMLElement
  ok(handler: () => unknown): YesNoHandle
}

/** One small dialog at a time over the whole window. */
export interface PromptService {
  yesNo(title: string, text?: string, options?: PromptOptions): YesNoHandle
  ok(title: string, text?: string, options?: PromptOptions & { okText?: string }): OkHandle
  deviceFile(): Promise<'camera' | 'photos'>
  dismiss(): void
  visibility(show?: boolean): void
}

const container = document.createElement('div')
container.className = 'prompt-outer'

/** The element whose answer was given; a prompt opened meanwhile is another one. */
let shown: HTMLElement | undefined
let lastFocus: HTMLElement | null = null

/** What a caller gives may hold what people wrote: only the prompt's own buttons answer it. */
const safe = (markup: string) => sanitizeHTML(markup, { allowActions: false, ADD_ATTR: ['target'] })

function open(markup: string): HTMLElement {
  clickGap()
  if (!shown) lastFocus = document.activeElement as HTMLElement | null
  const content = document.createElement('div')
  content.setAttribute('role', 'alertdialog')
  content.setAttribute('aria-modal', 'true')
  content.innerHTML = markup
  content.setAttribute('aria-label', content.querySelector('h2')?.textContent || 'Choose')
  shown = content
  container.classList.remove('remove')
  container.replaceChildren(content)
  document.body.append(container)
  return content
}

function close(content: HTMLElement): void {
  if (shown !== content) return
  shown = undefined
  container.replaceChildren()
  container.remove()
  container.classList.remove('remove')
  lastFocus?.focus({ preventScroll: true })
}

/** Escape is "no", Enter the button that has the focus. */
function answerByKeys(content: HTMLElement): void {
  content.addEventListener('keydown', (event) => {
    keepFocusInside(event)
    if (event.key !== 'Escape') return
    event.stopPropagation()
    content
      .querySelector<HTMLElement>('[data-action="no"], [data-source="cancel"], [data-action="yes"]')
      ?.click()
  })
  // The key press that opened the question must not answer it.
  content.tabIndex = -1
  content.focus()
  setTimeout(() => {
    if (shown === content) content.querySelector<HTMLElement>('[data-action="yes"], [data-source]')?.focus()
  }, 250)
}

const yesNo: PromptService['yesNo'] = (title, text = '', options = {}) => {
  const { yesText = 'Yes', noText = 'No', subTextTag = 'p', afterButtonText, destructive } = options
  const button = (action: string, kind: string, label: string) =>
    `<button type="button" class="${kind}ellipsis" data-action="${action}" data-qe-old="action:prompt:${action}"><span>${safe(label)}</span></button>`
  const body = text && (subTextTag ? `<${subTextTag}>${text}</${subTextTag}>` : text)
  const content = open(
    `<h2>${safe(title || 'Are you sure?')}</h2>${safe(body)}<div class="button-group">` +
      (typeof noText === 'string' ? button('no', 'greytext line ', noText) : '') +
      `${button('yes', destructive ? 'red ' : '', yesText)}</div>${afterButtonText ? `<p>${safe(afterButtonText)}</p>` : ''}`,
  )
  const handlers: Record<string, () => unknown> = {}
  content.addEventListener('click', (event) => {
    const action = (event.target as Element).closest('[data-action]')?.getAttribute('data-action')
    if ((action !== 'yes' && action !== 'no') || shown !== content) return
    clickGap()
    handlers[action]?.()
    if (shown === content) Prompt.dismiss()
  })
  answerByKeys(content)

  const setter = (action: string) => (handler: () => unknown) => {
    if (typeof handler === 'function') handlers[action] = handler
    return handle
  }
  const handle: YesNoHandle = { $inner: content, yes: setter('yes'), no: setter('no') }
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
      const content = open(
        `<div class="button-group sources">${button('camera', 'take-photo', 'navy line', '<i class="icon-camera"></i>Take Photo')}` +
          `${button('photos', 'from-library', 'navy line', '<i class="icon-photo"></i>From Library')}` +
          `${button('cancel', 'cancel', 'greytext line small', 'Cancel')}</div>`,
      )
      content.addEventListener('click', (event) => {
        const source = (event.target as Element).closest('[data-source]')?.getAttribute('data-source')
        if (!source) return
        clickGap()
        close(content)
        if (source === 'camera' || source === 'photos') resolve(source)
      })
      answerByKeys(content)
    }),

  dismiss() {
    const content = shown
    if (!content) return
    clickGap()
    // Nor does the keyboard answer a second time.
    content.inert = true
    container.classList.add('remove')
    setTimeout(close, 90, content)
  },

  visibility(show = true) {
    container.style.display = show ? '' : 'none'
  },
}

/** Lets a question be answered with yes only after its checkbox is ticked. */
export function casesAnyClaimedEnhancePrompt({ $inner }: Pick<YesNoHandle, '$inner'>): void {
  const yes = $inner.querySelector<HTMLButtonElement>('[data-action="yes"]')
  const checkbox = $inner.querySelector<HTMLInputElement>('input[type="checkbox"]')
  if (!yes || !checkbox) return
  yes.disabled = true
  checkbox.addEventListener('change', () => {
    yes.disabled = !checkbox.checked
  })
}
