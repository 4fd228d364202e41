import type { App } from 'vue'
import { getCurrentInstance } from 'vue'
import { clickGap } from '@/core/document-root'
import { persist } from '@/core/persist'
import { fieldErrorsText, sorry } from '@/core/refusal'
import type { Envelope } from '@/core/protocol/envelope'
import { sanitizeHTML, serverWords } from '@/core/sanitize'
import { untilSeen } from '@/core/wait'
import { hold } from '../../controls/steady-presses'
import { colorGrad, loadImg } from '../../people/avatars'

export interface ToastHandle {
  /** Closes the toast after the delay in milliseconds. */
  goAway(delay?: number): void
  disposed(): boolean
}

export interface ToastAction {
  /** Markup. Without it, `class` names an icon. */
  text?: string
  class?: string
  /** For screen readers. */
  label?: string
  onClick?(event: Event, toast: ToastHandle): void
}

export interface ToastOptions {
  /** Milliseconds; null keeps the toast until it is closed. */
  duration?: number | null
  action?: ToastAction | ToastAction[]
  className?: string
  onComplete?(): void
  /** Stays when the user changes screens. */
  keepAlive?: boolean
  /** A name by which `close` finds the toast. Only `show` uses it. */
  key?: string
}

export interface BroadcastSettings {
  level?: string
  org_uid?: string
  team_uid?: string
  avatarHost?: string
}

/** Short messages at the top of the window. All texts are markup and are sanitised. */
export interface Toaster {
  readonly FAST_SPEED: number
  readonly NORMAL_SPEED: number
  readonly SLOW_SPEED: number
  readonly CLOSE_ACTION: ToastAction
  show(text: string, options?: ToastOptions): ToastHandle
  info(text: string, options?: ToastOptions): ToastHandle
  success(text: string, options?: ToastOptions): ToastHandle
  error(text: string, options?: ToastOptions): ToastHandle
  warn(text: string, options?: ToastOptions): ToastHandle
  close(key: string): void
  customClear(all?: boolean, position?: string | null): void
  /** Shows the right toast for a reply of the server or for an exception. */
  response(reply: Envelope | Error | unknown, options?: ToastOptions): ToastHandle
  broadcast(text: string, settings: BroadcastSettings, options?: ToastOptions): void
}

type Kind = 'default' | 'info' | 'success' | 'error'

/** Icons by the classes of a toast; the first match counts. */
const capIcons = {
  'broadcast--urgent': 'icon-alert',
  'broadcast--high': 'icon-alert-circle',
  warn: 'icon-alert-circle',
  'call-toast': 'icon-call-phone',
  'toast--error': 'icon-alert',
  'toast--success': 'icon-tick-circle',
  'toast--info': 'icon-information',
  toast: 'icon-bell',
}

interface OpenToast extends ToastHandle {
  keepAlive: boolean
  key?: string
  /** Closes by itself. */
  isPassing: boolean
  /** The arguments with which `open` shows it again. */
  words: [kind: Kind, text: string, duration: number, options?: ToastOptions, key?: string]
}

const leaveDelay = 250

/**
 * In the page from the start, because many screen readers skip a live region that is inserted with its text.
 */
const list = document.createElement('div')
list.className = 'toasts'
list.ariaLive = 'polite'

/** Announces a text to screen readers. */
export function announce(text: string): void {
  const words = document.createElement('p')
  words.className = 'unseen'
  words.textContent = text
  list.append(words)
  setTimeout(() => words.remove(), 1000)
}

function drawAction(action: ToastAction, handle: ToastHandle): HTMLButtonElement {
  const { text, class: look = '', label } = action
  const button = document.createElement('button')
  button.type = 'button'
  if (label) button.setAttribute('aria-label', label)
  if (text) button.className = look
  button.innerHTML = text ? sanitizeHTML(text) : `<i class="${look}"></i>`
  // Keeps the focus in the field that the user writes in.
  button.addEventListener('mousedown', (event) => event.preventDefault())
  button.addEventListener('click', (event) => {
    // The toast may close, and a second press would hit what is below it.
    clickGap()
    action.onClick?.(event, handle)
  })
  return button
}

/** Draws one toast; the text goes into a `div` of its own. */
function draw(kind: Kind, markup: string, options: ToastOptions): ToastHandle {
  const toast = document.createElement('div')
  toast.className = ['toast', `toast--${kind}`, options.className].filter(Boolean).join(' ')
  if (kind === 'error') toast.setAttribute('role', 'alert')
  // Texts may contain what users wrote. Only calls, messages and news need markup of their own.
  const safe =
    kind === 'default'
      ? sanitizeHTML(markup, { allowActions: false, allowLocalImages: true })
      : serverWords(markup)
  toast.innerHTML = `<div>${safe}</div>`
  const [, icon] = Object.entries(capIcons).find(([look]) => toast.classList.contains(look))!
  toast.insertAdjacentHTML('afterbegin', `<span class="toast__cap"><i class="${icon} fill"></i></span>`)

  let gone = false
  let timer: ReturnType<typeof setTimeout> | undefined
  const remove = () => {
    if (gone) return
    gone = true
    toast.remove()
    options.onComplete?.()
  }
  const handle: ToastHandle = {
    disposed: () => gone,
    goAway(delay = leaveDelay) {
      clearTimeout(timer)
      // Removed at once, so that it is never shown beside the toast that replaces it.
      if (!delay) return remove()
      toast.classList.add('toast--leaving')
      timer = setTimeout(remove, delay)
    },
  }

  toast.append(...[options.action ?? CLOSE_ACTION].flat().map((action) => drawAction(action, handle)))
  list.append(toast)
  hold(toast)
  if (!list.isConnected) document.body.append(list)
  const leaveLater = () => {
    if (options.duration && !gone) timer = setTimeout(handle.goAway, options.duration)
  }
  // An error in a hidden page stays until the user has seen it.
  if (kind === 'error' && document.hidden) void untilSeen().then(leaveLater)
  else leaveLater()
  return handle
}

const CLOSE_ACTION: ToastAction = {
  class: 'icon-no',
  label: 'Close',
  onClick: (_event, toast) => toast.goAway(0),
}
const FAST_SPEED = 1500
const NORMAL_SPEED = 5000
const SLOW_SPEED = 8000

/** How many toasts that close by themselves are in sight at once. */
const mostPassing = 2

let openToasts: OpenToast[] = []

/**
 * Closes a toast if too many are open: the oldest news, or without news the oldest toast of this kind if
 * there are too many of it.
 */
function makeRoom(kind: Kind) {
  const passing = openToasts.filter((toast) => toast.isPassing && !toast.disposed())
  if (passing.length < mostPassing) return
  const ofKind = (wanted: Kind) => passing.filter(({ words: [other] }) => other === wanted)
  const alike = ofKind(kind)
  const oldest = ofKind('default')[0] ?? (alike.length < mostPassing ? undefined : alike[0])
  oldest?.goAway(0)
}

function open(...words: OpenToast['words']): ToastHandle {
  const [kind, text, duration, options = {}, key] = words
  const all = { duration, ...options }
  const isPassing = all.duration !== null
  if (isPassing) makeRoom(kind)
  else openToasts.find((toast) => !toast.isPassing && toast.words[1] === text)?.goAway(0)
  const handle = draw(kind, text, all)
  // Removes closed toasts, which would stay in memory until the user changes screens.
  openToasts = openToasts.filter((toast) => !toast.disposed())
  openToasts.push(Object.assign(handle, { keepAlive: !!options.keepAlive, key, isPassing, words }))
  return handle
}

const carried = 'toastsOfLastPage'

/** Stores toasts with `keepAlive` for the next load of the page. Toasts with buttons cannot be stored. */
export function carryToasts(): void {
  const kept = openToasts.filter(({ keepAlive, words, disposed }) => {
    return keepAlive && !words[3]?.action && !disposed()
  })
  if (kept.length)
    persist.setItem(
      carried,
      kept.map(({ words }) => words),
      { sessionStorage },
    )
}

function showCarried() {
  const all = persist.getItem<OpenToast['words'][]>(carried, [], { sessionStorage })
  persist.removeItem(carried, { sessionStorage })
  for (const words of all) open(...words)
}

type ShowKind = 'show' | 'info' | 'success' | 'error' | 'warn'
const isShowKind = (kind: unknown): kind is ShowKind =>
  ['show', 'info', 'success', 'error', 'warn'].includes(kind as string)

export const ToasterAPI: Toaster = {
  FAST_SPEED,
  NORMAL_SPEED,
  SLOW_SPEED,
  CLOSE_ACTION,

  show: (text, options) => open('default', text, NORMAL_SPEED, options, options?.key),
  info: (text, options) => open('info', text, NORMAL_SPEED, options),
  success: (text, options) => open('success', text, NORMAL_SPEED, options),
  error: (text, options) => open('error', text, SLOW_SPEED, options),
  warn: (text, options) =>
    open('error', text, SLOW_SPEED, {
      ...options,
      className: ['warn', options?.className].filter(Boolean).join(' '),
    }),

  close(key) {
    openToasts.find((toast) => toast.key === key && !toast.disposed())?.goAway()
  },

  customClear(all) {
    for (const toast of openToasts) if (all === true || !toast.keepAlive) toast.goAway(0)
    openToasts = all === true ? [] : openToasts.filter((toast) => toast.keepAlive && !toast.disposed())
  },

  response(reply, options) {
    const answer = (reply ?? {}) as Envelope
    const isError = reply instanceof Error
    if (answer.schemaErrors) console.error(answer.error, answer.schemaErrors)
    else if (reply instanceof TypeError || !(answer.error || answer.message)) {
      console.error('valid response not supplied...')
      console.error(reply)
    }
    const level = answer.level ?? (isError || answer.error ? 'error' : 'show')
    const fieldErrors = fieldErrorsText(answer.errors)
    if (fieldErrors) answer.error = fieldErrors
    const text = serverWords(answer.error ?? answer.message ?? sorry)
    return ToasterAPI[isShowKind(level) ? level : 'show'](text, options)
  },

  broadcast(text, { level = 'NORMAL', org_uid, team_uid, avatarHost }, options) {
    let shown = false
    const show = (picture?: string) => {
      if (shown) return
      shown = true
      const avatar = picture ? `<img class="avatar" src="${picture}" alt="">` : ''
      const className = `broadcast--${level.toLowerCase()}`
      ToasterAPI.show(`${avatar}<div>${text}</div>`, { ...options, className })
    }
    const uid = team_uid ?? org_uid
    if (!uid) return show()
    const type = team_uid ? 'team_image' : 'org_image'
    const placeholder = colorGrad(type, uid).replaceAll('"', "'")
    loadImg(
      type,
      uid,
      null,
      { onload: (picture, of) => of === uid && show(picture), onerror: () => show(placeholder) },
      avatarHost,
    )
  },
}

/** Installs the toaster as `$toaster`. */
export const ToasterPlugin = {
  install(app: App) {
    app.config.globalProperties.$toaster = ToasterAPI
    document.body.append(list)
    showCarried()
  },
}

export const useToaster = (): Toaster | undefined => {
  const toaster = getCurrentInstance()?.appContext.config.globalProperties.$toaster
  if (!toaster) console.error('useToaster is called outside of a component')
  return toaster
}
