import type { App } from 'vue'
import { helpSite } from './deployment'
import { persist } from './persist'
import type { Root } from './root'
import { scrub, scrubLinks } from './scrub'

type Reporter = Pick<Root, 'buildInfo' | '$route' | 'reportError'>

let reporter: Reporter | null = null

const context = ({ buildInfo, $route }: Reporter) => ({
  version: String(buildInfo.hash),
  url: scrubLinks($route?.path ?? ''),
})

const withoutCodes = (text: unknown) => (typeof text === 'string' ? scrubLinks(text) : text)

const send = (root: Reporter, message: unknown, stack: unknown, meta: object) =>
  void root.reportError(withoutCodes(message), withoutCodes(stack), meta)

/** Reports every uncaught error of the page. */
export function setupErrorReporting(root: Reporter, app: App): void {
  globalThis.consoleReport = consoleReport
  if (typeof root.reportError !== 'function') return console.warn('root.reportError missing')
  reporter = root

  const report = (error: unknown, meta: object = {}) => {
    const { message, stack } = error instanceof Error ? error : {}
    send(root, message, stack, { ...meta, ...context(root) })
  }
  window.addEventListener('error', ({ message, error, lineno, colno }) => {
    // Not an error: the browser has deferred resize notifications to the next frame.
    if (message.startsWith('ResizeObserver loop')) return
    send(root, message, error?.stack, { lineno, colno, ...context(root) })
  })
  window.addEventListener('unhandledrejection', ({ reason }) => report(reason))
  window.addEventListener('phone-shell-error', (event) => report((event as ErrorEvent).error))
  app.config.errorHandler = (error, _component, info) => {
    console.error(error)
    report(error, { info })
  }
}

declare global {
  /** Logs a problem in a collapsed group and reports it. Takes a text or error, a level and details. */
  var consoleReport: (...args: unknown[]) => void
}

export function consoleReport(...args: unknown[]): void {
  if (!reporter) return console.warn('consoleReport (root.reportError missing) args:', ...args)

  const { error, warn, info, log } = console
  const print = { error, warn, info, log }
  let level: keyof typeof print =
    (['error', 'warn', 'info'] as const).find((name) => name === args[1]) ?? 'log'
  let details: Record<string, unknown> = {}
  let shown: unknown[]
  let subject: unknown
  try {
    if (!args.length) throw new TypeError('consoleReport needs a message')
    details = scrub({ ...JSON.parse(JSON.stringify(args)) })
    shown = args.map((arg, position) => (arg instanceof Error ? arg : details[position]))
    subject = shown[0]
  } catch (failure) {
    level = 'error'
    shown = [(failure as Error).stack, ...args]
    subject = failure
  }
  const { message = subject, stack = subject } = (subject ?? {}) as Partial<Error>
  const meta = { ...details, ...context(reporter) }

  console.groupCollapsed(`consoleReport: ${level}`)
  print[level](...shown, meta)
  log('reportError', { message, stack, meta })
  console.groupEnd()
  send(reporter, message, stack, meta)
}

/** Whether this browser lets the client use local storage. */
export const localStorageSupport = {
  ...probeStorage(),
  title: 'Enable Cookies',
  msg:
    'Zozi uses cookies to provide you with the best user experience.<br>Please ' +
    `<a href="${helpSite}/cookies" target="_blank" rel="nofollow noopener">enable cookies</a> to continue.`,
  /** Creates the notice that the page shows when it cannot start. */
  createNotice(): HTMLElement {
    const notice = document.createElement('div')
    notice.className = 'app-not-booted-notification'
    notice.innerHTML = `<h1><i class="icon-zozi-solid"></i> ${this.title}</h1><p>${this.msg}</p>`
    return notice
  },
}

function probeStorage(): { has: boolean; can: boolean; exceeded?: unknown } {
  let has = false
  try {
    has = !!window.localStorage
    if (has) {
      localStorage.setItem('localStorageSupport', 'true')
      localStorage.removeItem('localStorageSupport')
    }
    return { has, can: has }
  } catch (error) {
    // If local storage has entries but refuses another one, it is full, not forbidden.
    return has && localStorage.length ? { has, can: true, exceeded: error } : { has, can: false }
  }
}

/** Clears local storage except for the build's hash, the session, the region and display settings. */
export function safeCleanLocalStorage(): void {
  const kept = [
    ...['lastHash', 'lastLogin', 'region'].map((key) => persist.fullKey(key)),
    ...['dns', 'darkMode'].map((key) => persist.user.fullKey(key)),
  ]
  for (const key of Object.keys(localStorage)) if (!kept.includes(key)) localStorage.removeItem(key)
}
