import type { RouteLocationNormalized } from 'vue-router'
import type { MainRoot } from '@/core/root'
import { providerAnswer } from '@/account/login/provider-answer'
import { beginPage, isUsed, loadAnew } from '@/shared/frame/fresh-page'
import type { AppRouter } from '../routing'
import { installAccountRedirects } from './account'
import { installAdminRouteGuard } from './admin'
import { installOrgRouteGuard } from './orgs'
import { installTeamRouteGuard } from './teams'

/** Shows the toast "Please login", which stays on the sign-in page. Replaces an earlier one. */
export function askToSignIn({ $toaster }: MainRoot): void {
  const key = 'please-login'
  $toaster.close(key)
  $toaster.show('Please login', { keepAlive: true, key })
}

/** Decides for every navigation whether the page may be shown, or where to go instead. */
export function installRouteGuards(router: AppRouter, root: MainRoot): void {
  installAccountRedirects(router, root)
  installTeamRouteGuard(router, root)
  installOrgRouteGuard(router, root)
  installAdminRouteGuard(router, root)

  /** The page from which a phone's browser was redirected to the app store page. */
  let pathBeforeAppStore: string | undefined

  /** Gives the path to show instead, if the page is not available on this kind of screen or host. */
  function placement({ path, meta }: RouteLocationNormalized): string | undefined {
    const { isProdHost, isPhoneWebApp } = root.buildInfo
    if (isProdHost && /^\/d(\/|$)/.test(path)) return '/'
    if (path === '/app-store') return isPhoneWebApp ? undefined : (pathBeforeAppStore ?? '/')
    if (isPhoneWebApp && !meta.phoneWebAllowed) {
      pathBeforeAppStore = path
      sessionStorage.setItem('pathBeforeAppStore', path)
      return '/app-store'
    }
    if (root.isDesktop && (path === '/orgs' || path === '/teams')) return '/'
  }

  beginPage(root)
  router.beforeEach(async (to) => {
    const isSignedIn = !!root.userObj.token
    if (to.path === '/' && isSignedIn && !providerAnswer(to.query)) return '/messages'
    // The session is restored after the first page. If one is stored, the sign-in page need not load.
    if (to.fullPath === '/' && !root.isInitialized && root.lastLogin?.userObj?.token) return '/messages'
    if (root.isInitialized && !isSignedIn && !to.meta.noLoginRequired) {
      askToSignIn(root)
      return '/'
    }
    const elsewhere = placement(to)
    if (!elsewhere && isUsed(root)) await loadAnew(root, to.fullPath)
    return elsewhere
  })
  root.when(root, 'tierChange', () => {
    const target = placement(router.currentRoute.value)
    if (target) void router.replace(target)
  })

  router.beforeResolve(() => {
    root.$prompt.dismiss()
    root.$toaster.customClear()
    root.shrinkActiveCall()
  })
}
