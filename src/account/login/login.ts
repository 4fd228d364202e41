import { computed, nextTick, reactive, watch } from 'vue'
import { appOrigin, helpSite, supportEmail } from '@/core/deployment'
import type { MainRoot } from '@/core/root'
import type { SignInReply } from '@/core/store/sign-in'
import { wait } from '@/core/wait'
import { setValueIf } from '@/shared/forms/form'
import { signInMeta } from '@/shared/frame/sign-in-meta'
import type { ToastHandle } from '@/shared/frame/notifications/toaster'
import { keepVisit } from '../external/interrupted-visit'
import { emptyForm, fieldStates } from './login-form'
import { nativeSsoLogin } from './native-sso'

export type LoginField = 'email' | 'password'

export type Login = ReturnType<typeof useLogin>

const firstStep = () => ({
  /** Set by an attempt with invalid fields; only then do the fields show their errors. */
  isChecked: false,
  /** The way in which the address signs in; null until the server has named it. */
  authType: null as string | null,
  loginObj: emptyForm(),
  failed: null as true | null,
  unanswered: false,
  mfaTokenRequired: false,
  mfaType: null as string | null,
  mobilePhone: null as string | null,
  serverErrors: {} as Record<string, unknown>,
  /** The provider of single sign-on has just sent the user back. */
  isReturning: false,
  /** An identity from a provider, for which an account is being created. */
  ssoLoginObj: null as Record<string, unknown> | null,
})

/** Signs in step by step: e-mail address, which decides the way, password and, if required, a code. */
export function useLogin(root: MainRoot, focus: (field: LoginField) => void) {
  const login = reactive(firstStep())
  const sending = computed(() => root.isLoading('login'))
  let checkedEmail: string | null = null
  let isFirstCode = true
  let toast: ToastHandle | undefined
  let isAskingForReset = false

  const fields = computed(() => fieldStates(login.loginObj, login.authType === 'password-login'))

  /** Returns to the first step, because another address may sign in another way. */
  watch(
    () => login.loginObj.email,
    () => {
      if (login.authType !== 'password-login' && !sending.value) login.authType = null
    },
  )

  function heard<T>(reply: T | undefined): T | undefined {
    if (!reply) login.failed = login.unanswered = true
    return reply
  }

  /** Shows a message in place of the previous one. */
  function tell(next: ToastHandle) {
    toast?.goAway(0)
    toast = next
  }

  async function whileSending(work: () => Promise<unknown>) {
    if (sending.value) return
    toast?.goAway(0)
    Object.assign(login, { failed: null, unanswered: false })
    root.loading('login', true)
    try {
      await work()
    } finally {
      root.loading('login', false)
    }
  }

  /** Leaves the page for the provider of single sign-on. */
  async function leaveFor(ssoLink: string) {
    await wait(500)
    if (root.buildInfo.appType === 'app') void nativeSsoLogin(root, new URL(ssoLink, appOrigin).pathname)
    else {
      keepVisit(root)
      window.location.assign(ssoLink)
    }
    await wait(2000)
    login.authType = null
  }

  async function checkAddress() {
    const { password: _, token: __, ...asked } = login.loginObj
    // Moves to the password before the server has answered, because most users go on typing there.
    await nextTick()
    focus('password')
    const reply = heard(await root.loginAuthType(asked))
    // Not while the user is typing the password, because the rest of it would be readable in the address.
    if (reply?.type !== 'password-login' && !login.loginObj.password) focus('email')
    if (!reply) return
    if (reply.error) {
      login.failed = true
      return tell(root.$toaster.response(reply))
    }
    checkedEmail = asked.email
    const isForced = !!root.$persist.getItem('FORCE_EMAIL_PASSWORD_LOGIN')
    login.authType = isForced ? 'password-login' : (reply.type ?? 'unknown')
    if (login.authType === 'sso-login' && reply.ssoLink) return leaveFor(reply.ssoLink)
    if (login.authType !== 'password-login') return (login.failed = true)
    await nextTick()
    focus('password')
  }

  function offerHelp() {
    const { no } = root.$prompt.yesNo(
      'Can’t access your account?',
      `Email <a href="mailto:${supportEmail}">${supportEmail}</a> or visit <a href="${helpSite}" target="_blank">${new URL(helpSite).host}</a>`,
      { yesText: 'OK', noText: !fields.value.email.$invalid && 'Reset Password', escapes: true },
    )
    no(requestReset)
  }

  async function refused(reply: SignInReply) {
    const isCodeAsked = !!reply.mfaTokenRequired
    Object.assign(login, {
      failed: !isCodeAsked || login.loginObj.token ? true : null,
      mfaTokenRequired: isCodeAsked,
      mfaType: reply.auth_type ?? null,
      mobilePhone: reply.mobile_phone ?? null,
      serverErrors: reply.errors ?? {},
    })
    // Waits until the refusal has reset the address of the page, because that closes open dialogs.
    await wait(0)
    if (!isCodeAsked) {
      tell(root.$toaster.response(reply))
      focus('password')
    }
    if (!reply.successfulLogin && (reply.attempts ?? 0) > 3) offerHelp()
  }

  async function signIn() {
    login.serverErrors = {}
    const sent = { ...login.loginObj }
    const reply = heard(await root.loginUser({ ...sent, meta: signInMeta(root.buildInfo) }))
    if (!reply) return
    if (reply.error) await refused(reply)
    else await wait(500)
    // Keeps what the user has typed since. Keeps the password for the code, because both are sent together.
    if (login.loginObj.token === sent.token) login.loginObj.token = null
    if (!login.mfaTokenRequired && login.loginObj.password === sent.password) login.loginObj.password = null
  }

  async function submit() {
    const { loginObj } = login
    const wrong = (['email', 'password'] as const).find((field) => fields.value[field].$invalid)
    if (wrong) {
      login.isChecked = true
      // Sets untouched fields to an empty text, because they show no error while they are null.
      setValueIf(loginObj, '', null, ['email', 'password'])
      // Does not use `tell`, which would replace the reason of the last rejection.
      root.$toaster.error('Please fix errors')
      return focus(wrong)
    }
    if (login.authType && login.authType !== 'password-login') return
    if (login.mfaTokenRequired && !loginObj.token) return
    login.isChecked = false
    loginObj.email = loginObj.email!.trim().toLowerCase()
    await whileSending(async () => {
      const isFirst = !login.authType
      if (isFirst || loginObj.email !== checkedEmail) await checkAddress()
      if (!isFirst && login.authType === 'password-login' && !login.failed) await signIn()
    })
  }

  /** Takes the typed code, and sends the first complete one at once. */
  function takeCode(code: string | null) {
    login.loginObj.token = code
    if (!isFirstCode || !/^\d{6}$/.test(code ?? '')) return
    isFirstCode = false
    void submit()
  }

  async function resendCode() {
    const { email, password } = login.loginObj
    heard(await root.loginUser({ email, password }))
  }

  async function requestReset() {
    root.clickGap()
    login.loginObj.password = null
    if (fields.value.email.$invalid) {
      tell(root.$toaster.error('<div>Enter your email, then press <b>Forgot Password</b></div>'))
      return focus('email')
    }
    if (isAskingForReset) return
    isAskingForReset = true
    const reply = await root.requestResetPassword({ ...login.loginObj })
    isAskingForReset = false
    tell(root.$toaster.response(reply))
  }

  const reset = () => Object.assign(login, firstStep())

  return { login, fields, sending, whileSending, submit, takeCode, resendCode, requestReset, reset }
}
