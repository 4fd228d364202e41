import { useI18n } from '@/core/region'
import type { MainRoot } from '@/core/root'
import type { SignInReply } from '@/core/store/sign-in'
import { wait } from '@/core/wait'
import { useWhen } from '@/core/use-when'
import { signInMeta } from '@/shared/frame/sign-in-meta'
import { escapeText } from '@/threads/text/links'
import type { Login } from './login'
import { providerAnswer } from './provider-answer'

/** Signs in with what a provider of single sign-on has sent back in the address of the page. */
export function useSingleSignOn(root: MainRoot, { login, whileSending, reset }: Login) {
  async function signInWith(signIn: () => Promise<SignInReply | undefined>) {
    Object.assign(login, { authType: 'sso-login', isReturning: true })
    await whileSending(async () => {
      const reply = await signIn()
      // `register` creates an account for an unknown identity and goes on from there.
      if (login.ssoLoginObj) return
      // Removes the provider's answer from the address after a refusal, so that it is not sent again. Without
      // a reply it stays for a reload, unless another session is still signed in.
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
    // Quotes the message as the provider's, because any site can link here with a text of its own.
    if (SAMLError)
      root.$toaster.error(
        `Single Sign-On did not work.<br><small>The provider’s message: “${escapeText(String(SAMLError))}”</small>`,
      )
  }

  /** Creates an account for an identity that the server does not know, and signs in with it. */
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
