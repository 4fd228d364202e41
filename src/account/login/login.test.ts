import { expect, it, vi } from 'vitest'
import { testRoot } from '@/core/store/test-root'
import { loader } from '@/shared/store/loader'
import { useLogin } from './login'
import { loginHints } from './login-form'

/** Opens the sign-in page at its password step, with a server that gives these replies. */
async function passwordStep({ ways = {}, reply = {} }: { ways?: Record<string, string>; reply?: object }) {
  const loginUser = vi.fn(async () => ({ error: 'No.', ...reply }))
  const yesNo = vi.fn(() => ({ $inner: document.createElement('div'), no: vi.fn() }))
  const { root, app } = testRoot({
    slices: [loader],
    members: {
      loginUser,
      loginAuthType: async ({ email }: { email: string }) => ({ type: ways[email] ?? 'password-login' }),
      buildInfo: {},
    },
  })
  const toast = () => ({ goAway: vi.fn(), disposed: () => false })
  const sayError = vi.fn(toast)
  Object.assign(app.config.globalProperties, {
    $toaster: { error: sayError, response: toast },
    $persist: { getItem: () => null },
    $prompt: { yesNo },
  })
  const steps = useLogin(root, vi.fn())
  const { login, submit } = steps
  login.loginObj.email = 'amelia@zozi.example'
  await submit()
  login.loginObj.password = 'secret'
  return { ...steps, loginUser, yesNo, sayError }
}

it('sends no password for an address that signs in elsewhere', async () => {
  const { login, submit, loginUser } = await passwordStep({ ways: { 'olivia@zozi.example': 'sso-login' } })
  login.loginObj.email = 'Olivia@zozi.example'
  await submit()
  expect(login.authType).toBe('sso-login')
  expect(loginUser).not.toHaveBeenCalled()
})

it.each([
  { reply: { attempts: 3 }, isHelpOffered: false, password: null },
  { reply: { attempts: 4 }, isHelpOffered: true, password: null },
  { reply: { attempts: 4, successfulLogin: true }, isHelpOffered: false, password: null },
  { reply: { mfaTokenRequired: true }, isHelpOffered: false, password: 'secret' },
])('after $reply keeps the password $password', async ({ reply, isHelpOffered, password }) => {
  const { login, submit, yesNo } = await passwordStep({ reply })
  await submit()
  expect(yesNo).toHaveBeenCalledTimes(isHelpOffered ? 1 : 0)
  expect(login.loginObj.password).toBe(password)
})

it('keeps a password that was typed while the last one was being refused', async () => {
  const { login, submit } = await passwordStep({})
  const refused = submit()
  login.loginObj.password = 'Secret'
  await refused
  expect(login.loginObj.password).toBe('Secret')
})

it.each([
  [
    '#email=amelia%40zozi.example;integration=vurn;custom_id= 7 ;callback=https://vurn.example/?a=b',
    {
      email: 'amelia@zozi.example',
      integration_type: 'VURN',
      custom_id: '7',
      integration_webhook: 'https://vurn.example/?a=b',
    },
  ],
  ['#email=100%@zozi.example;integration=;password=x', { email: '100%@zozi.example' }],
  ['', {}],
])('reads the hints %s', (hash, hints) => expect(loginHints(hash)).toEqual(hints))
