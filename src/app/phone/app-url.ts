/*
 * Turns a link into either a sign-on or a page of the router. Both sign-on cases return early, so
 * they leave root.initPath untouched.
 */
import { nativeSsoLogin } from '@/account/login/native-sso'
import type { MainRoot } from '@/core/root'

/** Handles a link that opens the app: shows its page, or completes a single sign-on. */
export async function handleAppUrlOpen(url: string, root: MainRoot): Promise<void> {
  const { pathname, search, searchParams, hash } = new URL(url)
  // Leaves exactly one slash in front and drops one at the end: /messages/ab12/ becomes
  // /messages/ab12, and an empty path becomes /.
  let path = `/${pathname.replace(/^\/+/, '').replace(/\/$/, '')}`
  if (path.startsWith('/app-store')) path = '/'
  if (path.startsWith('/api/sso/saml/')) return nativeSsoLogin(root, path.replace(/\/reply$/, ''))

  const [org_uid, SAMLResponse] = [searchParams.get('org_uid'), searchParams.get('SAMLResponse')]
  if (path === '/' && org_uid && SAMLResponse) {
    root.loading('login', true)
    root.succeeded(await root.loginUserSSO({ org_uid, SAMLResponse }))
    return root.loading('login', false)
  }
  root.initPath = path + search + hash
  await root.$router.push(root.initPath)
}
