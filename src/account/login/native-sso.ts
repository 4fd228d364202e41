import { v4 as uuid } from 'uuid'
import { useFetchByAppType } from '@/core/fetch-by-app-type'
import { jsonHeaders } from '@/core/http'
import type { MainRoot } from '@/core/root'
import { wait } from '@/core/wait'

/** The state of a sign-in at a provider, as the server reports it to the phone app. */
interface SsoCheck {
  event: 'SSO_LOGIN_IN_PROGRESS' | 'SSO_LOGIN_SUCCESS' | 'SSO_LOGIN_FAILURE'
  type?: 'saml' | 'oidc'
  error?: string
  org_uid?: string
  samlResponse?: string
  oidc?: string
  code?: string
}

const pollPause = 1000
/** Failures before this time are ignored, because the provider's page is still opening (ms). */
const earliestFailure = 5000
const mostLostAnswers = 10

/** Gives the state of the sign-in, or undefined if the server did not answer. */
export async function fetchSsoCheck({ config }: MainRoot, channel: string): Promise<SsoCheck | undefined> {
  const url = `${config.actualHost}/api/sso/check?channel=${channel}`
  const { status, data } = await useFetchByAppType(config)<SsoCheck & { data?: Partial<SsoCheck> }>(url, {
    headers: jsonHeaders,
  })
  return status === 200 ? { ...data, ...data.data } : undefined
}

function signInWith(root: MainRoot, { type, org_uid, samlResponse, oidc, code }: SsoCheck) {
  if (type === 'saml') return root.loginUserSSO({ org_uid, SAMLResponse: samlResponse })
  if (type === 'oidc') return root.loginUserOIDC({ oidc, code })
}

/**
 * Signs in at a provider from the phone app: opens its page in a browser inside the app, and asks the server
 * for the result until that browser is closed.
 */
export async function nativeSsoLogin(root: MainRoot, path: string): Promise<void> {
  const channel = uuid()
  const begun = Date.now()
  let isOpen = true
  const browser = window.phoneShell?.openBrowser(
    `${root.config.actualHost}${path}?channel=${channel}`,
    () => {
      isOpen = false
    },
  )
  if (!browser) return

  const tell = (text = 'Login with SSO failed.') => void root.$toaster.error(text)
  function fail(text?: string) {
    tell(text)
    setTimeout(browser!.close, pollPause)
  }

  let lostAnswers = 0
  for (let isLast = false; !isLast;) {
    await wait(pollPause)
    // Asks once more after the user has closed the browser, because the sign-in may have succeeded before.
    isLast = !isOpen
    const check = await fetchSsoCheck(root, channel)
    if (isLast && check?.event !== 'SSO_LOGIN_SUCCESS') return
    if (!check) {
      if (++lostAnswers >= mostLostAnswers) return fail()
      continue
    }
    lostAnswers = 0
    if (check.event === 'SSO_LOGIN_SUCCESS') {
      // Closes the browser, because it would cover the app's messages.
      if (isOpen) browser.close()
      root.loading('login', true)
      const reply = await signInWith(root, check)
      root.loading('login', false)
      // For an identity without an account, the sign-in page creates one.
      const isDone = reply && (!reply.error || reply.error_code === 'NO_ACCOUNT_CONNECTION')
      return isDone ? undefined : tell(reply?.error)
    }
    if (check.event === 'SSO_LOGIN_FAILURE' && Date.now() - begun >= earliestFailure) return fail(check.error)
  }
}
