import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { testRoot } from '@/core/store/test-root'
import { loader } from '@/shared/store/loader'
import { nativeSsoLogin } from './native-sso'

const inProgress = { event: 'SSO_LOGIN_IN_PROGRESS' }
const success = { event: 'SSO_LOGIN_SUCCESS', type: 'oidc', data: { oidc: 'northside', code: 'c' } }
const failure = { event: 'SSO_LOGIN_FAILURE', error: 'Not known here.' }
const lost = undefined

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  delete window.phoneShell
})

/** Signs in at the provider while the server answers one check a second. */
async function signInWhile(checks: (object | undefined)[], seconds: number, exitAfter = Infinity) {
  const close = vi.fn()
  const loginUserOIDC = vi.fn(async () => ({ data: {} }))
  const config = { actualHost: 'https://app.zozi.example', buildInfo: { appType: 'app' } as never }
  const { root, toasts } = testRoot({ slices: [loader], config, members: { loginUserOIDC } })
  const answers = [...checks]
  const request = vi.fn(async () => {
    const data = answers.shift()
    if (!data) throw new Error('lost')
    return { status: 200, data }
  })
  const openBrowser = (_url: string, onExit: () => void) => {
    if (exitAfter < Infinity) setTimeout(onExit, exitAfter * 1000)
    return { close }
  }
  window.phoneShell = { request, openBrowser } as never
  void nativeSsoLogin(root, '/api/sso/saml/o')
  await vi.advanceTimersByTimeAsync(seconds * 1000 + 50)
  return { close, loginUserOIDC, toasts: toasts.map(([, text]) => text), asked: request.mock.calls.length }
}

it('signs in once, at the first success, however soon', async () => {
  const { loginUserOIDC, close, asked, toasts } = await signInWhile([lost, success, success], 9)
  expect(loginUserOIDC.mock.calls).toEqual([[{ oidc: 'northside', code: 'c' }]])
  expect([close.mock.calls.length, asked, toasts]).toEqual([1, 2, []])
})

it('signs in although the user closed the page before the server reported the success', async () => {
  const { loginUserOIDC, asked } = await signInWhile([inProgress, success], 9, 1.5)
  expect(loginUserOIDC).toHaveBeenCalledTimes(1)
  expect(asked).toBe(2)
})

it.each([
  {
    name: 'keeps the page while answers are lost now and then',
    checks: [lost, lost, inProgress, lost],
    seconds: 9,
  },
  { name: 'gives up after ten lost answers', checks: [], seconds: 12, toast: 'Login with SSO failed.' },
  { name: 'tells a refusal', checks: Array(6).fill(failure), seconds: 8, toast: 'Not known here.' },
  {
    name: 'is silent when the page was closed',
    checks: Array(20).fill(inProgress),
    seconds: 15,
    exitAfter: 3,
  },
])('$name', async ({ checks, seconds, toast, exitAfter }) => {
  const { toasts, close } = await signInWhile(checks, seconds, exitAfter)
  expect(toasts).toEqual(toast ? [toast] : [])
  expect(close).toHaveBeenCalledTimes(toast ? 1 : 0)
})
