import { useI18n } from '@/core/region'
import type { MainRoot } from '@/core/root'
import type { SignInReply } from '@/core/store/sign-in'
import { wait } from '@/core/wait'
import { useWhen } from '@/core/use-when'
import { signInMeta } from '@/shared/frame/sign-in-meta'
import { escapeText } from '@/threads/text/links'
import type { Login } from './login'
import { providerAnswer } from './provider-answer'

/** Signing in with what a provider of single sign-on has sent back in the address of the page. */
export function useSingleSignOn(root: MainRoot, { login, whileSending, reset }: Login) {
  async function signInWith(signIn: () => Promise<SignInReply | undefined>) {
    Object.assign(login, { authType: 'sso-login', isReturning: true })
    await whileSending(async () => {
      const reply = await signIn()
      // An identity without an account gets one now.
      if (login.ssoLoginObj) return
      // Neither going back nor a reload sends the answer of the provider again, unless nobody has heard it.
      // Whoever was signed in before goes on.
      if (reply ? reply.error : root.userObj.token) await root.$router.replace('/')
      root.succeeded(reply)
      if (!reply?.data || !root.userObj.token) reset()
    })
  }

  function takeUpReturn() {
    const answer = providerAnswer(root.$route.query)
    if (answer?.SAMLResponse) return signInWith(() => root.loginUserSSO(answer))
    if (answer) return signInWith(() => root.loginUserOIDC({ ...answer, meta: signInMeta(root.buildInfo) }))
    const { SAMLError } = root.$route.query
    // Anybody can write such a link: these must not look like words of the client.
    if (SAMLError)
      root.$toaster.error(
        `Single Sign-On did not work.<br><small>The provider’s message: “${escapeText(String(SAMLError))}”</small>`,
      )
  }

  /** Gives an identity that the server does not know an account, once. */
  async function register(identity: Record<string, unknown>) {
    if (login.ssoLoginObj) return
    login.ssoLoginObj = identity
    root.loading('login-sso', true)
    const reply = await root.registerUserSSO(identity)
    if (!reply) await wait(2000)
    const signedIn = reply && !reply.error && (await root.loginUserSSO(identity))
    root.loading('login-sso', false)
    if (signedIn && !signedIn.error) return
    if (root.userObj.token) await root.$router.replace('/')
    root.$toaster.error(
      `Signing in with Single Sign-On timed out. Please start again following your ${useI18n().i18n.value.orgs} sign-in link.`,
    )
    reset()
  }

  useWhen('login-success-sso', register)
  useWhen('login-oidc-failure', reset)
  void takeUpReturn()
}
