/*
 * Checks which arguments reach `reportError` from different kinds of failure, and how the probe
 * and the cleanup of local storage behave. The first group sets up reporting once and shares one
 * mock, which is cleared before each test. The second group loads the module anew for each
 * simulated storage, because the probe runs while the module is evaluated.
 */
import type { App } from 'vue'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { Root } from './root'

describe('error reports', async () => {
  const { consoleReport, setupErrorReporting } = await import('./error-reporting')
  const reportError = vi.fn()
  const app = { config: {} } as App
  const root = { reportError, buildInfo: { hash: '87e57d356' }, $route: { path: '/reset-password/abc' } }
  // Called once for the group: another call would add a second set of window listeners, and one
  // event would then be reported twice.
  setupErrorReporting(root as unknown as Root, app)
  const where = { version: '87e57d356', url: '/reset-password/SCRUBBED' }
  const error = new Error('Broken')

  beforeEach(() => {
    reportError.mockClear()
    for (const level of ['log', 'info', 'warn', 'error', 'groupCollapsed'] as const)
      vi.spyOn(console, level).mockReturnValue()
  })

  // A plain Event has no `reason`, so it is attached by hand; the listener reads nothing else.
  const rejection = (reason: unknown) =>
    window.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason }))

  // A rejection with a text yields neither message nor stack, whereas `consoleReport` uses a text
  // for both. An Error turns into `{}` among the details, because JSON skips its message and
  // stack.
  it.each<[source: string, cause: () => unknown, report: unknown[]]>([
    [
      'an uncaught error',
      () => window.dispatchEvent(new ErrorEvent('error', { message: 'Broken', error, lineno: 3, colno: 9 })),
      ['Broken', error.stack, { lineno: 3, colno: 9, ...where }],
    ],
    ['a rejection', () => rejection(error), ['Broken', error.stack, where]],
    ['a rejection without an error', () => rejection('a text'), [undefined, undefined, where]],
    [
      'a broken component',
      () => app.config.errorHandler!(error, null, 'render function'),
      ['Broken', error.stack, { info: 'render function', ...where }],
    ],
    [
      'a text',
      () => consoleReport('Storage is full'),
      ['Storage is full', 'Storage is full', { 0: 'Storage is full', ...where }],
    ],
    [
      'an error with details',
      () => consoleReport(error, 'warn', { note: 'clinical' }),
      ['Broken', error.stack, { 0: {}, 1: 'warn', 2: { note: 'SCRUBBED' }, ...where }],
    ],
    ['nothing', () => consoleReport(), [expect.any(String), expect.stringContaining('Error'), where]],
  ])('tell of %s once', (_source, cause, report) => {
    cause()
    expect(reportError.mock.calls).toEqual([report])
  })

  it('leave out notices of the ResizeObserver', () => {
    const message = 'ResizeObserver loop completed with undelivered notifications.'
    window.dispatchEvent(new ErrorEvent('error', { message }))
    expect(reportError).not.toHaveBeenCalled()
  })
})

describe('local storage', () => {
  const supportWhen = async (setItem: () => void, length: number) => {
    // Without the reset, the import would give the cached module with the result of an earlier
    // probe.
    vi.resetModules()
    vi.stubGlobal('localStorage', { setItem, length, removeItem: () => {} })
    const { localStorageSupport } = await import('./error-reporting')
    vi.unstubAllGlobals()
    return localStorageSupport
  }
  const refuse = () => {
    throw new Error('refused')
  }

  it('is usable, full or forbidden', async () => {
    expect(await supportWhen(() => {}, 0)).toMatchObject({ can: true })
    // Both storages refuse the write. One entry means that storage is full but allowed, none that
    // it is forbidden.
    expect(await supportWhen(refuse, 1)).toMatchObject({ can: true, exceeded: new Error('refused') })
    const forbidden = await supportWhen(refuse, 0)
    expect(forbidden.can).toBe(false)
    expect(forbidden.createNotice().textContent).toContain('enable cookies')
  })

  it('is cleared except for the build, the sign-in and the display settings of the user', async () => {
    const { safeCleanLocalStorage } = await import('./error-reporting')
    const { persist } = await import('./persist')
    localStorage.clear()
    // The user set last stays current, so the cleanup keeps the `darkMode` of `me` and removes
    // that of `somebody`.
    for (const uid of ['somebody', 'me']) {
      persist.user = uid
      persist.user.setItem('darkMode', 'always')
      persist.user.setItem('menu', 'wide')
    }
    persist.setItem('lastHash', 'abc')
    persist.setItem('lastLogin', 'session')
    persist.setItem('updaterPressed', 1)
    safeCleanLocalStorage()
    expect(Object.keys(localStorage).sort()).toEqual(
      [persist.fullKey('lastHash'), persist.fullKey('lastLogin'), persist.user.fullKey('darkMode')].sort(),
    )
  })
})
