import { askToSignIn } from '@/app/guards'
import { once } from '@/app/once'
import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import type { SignInReply } from '@/core/store/sign-in'
import { landingPath } from './landing'

/** New people are led through the set-up; the mark goes with their next sign-in. */
const newcomer = 'new-rego-flow'

function markNewcomer(root: MainRoot) {
  if (globalThis.newRegistration) void root.userAttrAdd('feature', newcomer)
  else if (root.userAttr.features.includes(newcomer)) void root.userAttrRemove('feature', newcomer)
}

/** The guards judge the page anew, also when it is shown already: now they know who asks. */
async function land({ $router, $route, initPath }: MainRoot, target: string) {
  const { path, query, hash, fullPath } = $router.resolve(target)
  const isShown = fullPath === $route.fullPath
  const go = isShown || initPath.includes('/register') ? $router.replace : $router.push
  await go({ path, query, hash, force: true })
}

async function handleLoginSuccess(root: MainRoot) {
  // It comes with the page: later it would push away what somebody is about to press.
  root.askNotificationPermission()
  // Until then the features are those of the last visit, and writing them back would undo newer ones.
  once(root, 'user-obj-ready', () => markNewcomer(root))

  const { token } = root.userObj
  const { name } = root.$route
  const path = await landingPath(root)
  if (!path || token !== root.userObj.token) return
  if (name === 'Org-Registration' && root.buildInfo.isPhoneWebApp) {
    await root.userLogout('Direct Registration - continue mobile workflow in app')
    await root.$router.push('/')
  } else {
    await land(root, path)
  }
}

async function handleNoCredentials(root: MainRoot) {
  if (root.$route.meta.noLoginRequired) return
  askToSignIn(root)
  await root.$router.push('/')
}

/** Draws the page where the start has led to; earlier it would show what is about to be left. */
function drawPage(root: MainRoot) {
  // The frame inside Microsoft Teams is another one, which takes a moment to find out.
  if (window.self !== window.top) return
  // Drawing takes a while: the connection leaves first.
  setTimeout(() => (root.ready = true))
}

/** Also hears of wrong passwords and of codes that are still to be entered. */
async function handleLoginFailure(root: MainRoot, { data }: SignInReply) {
  // Leaving the page would dismiss the question. The image viewer's link has its own sign-in, and the patient in it.
  if (root.$route.name !== 'Web Integration') await root.$router.replace('/')
  if (data?.deleted) {
    root.$prompt.ok(
      'Unable to login',
      'The user account you are trying to login in with has been deleted. Please contact support if you believe this is a mistake.',
    )
  } else if (data?.deactivated) {
    root.$prompt
      .yesNo(
        'Reactivate Account?',
        'The user account you are logging in with is currently deactivated. Would you like to reactivate the account and login?',
      )
      .yes(async () => root.succeeded(await root.reactivateUser()))
      .no(() => root.postUserLogout('handleLoginFailure'))
  }
}

function handleLogoutIntent(root: MainRoot) {
  root.setMetaFavicon()
  root.setMetaTitle()
  document.title = document.title.replace(/\(\d+\)/g, '').trim()
  root.trigger('moreMenu', 'close')
}

/** Pages whose visitors sign out only to go on there. */
const keptAfterLogout = ['Register-Upgrade', 'Org-Registration', 'Confirm-Email', 'Confirm-Change-Email']

function handleLogoutComplete(root: MainRoot) {
  if (root.isMicrosoftTeams) return window.location.assign('/ms-teams')
  if (keptAfterLogout.includes(String(root.$route.name))) return
  root.initPath = '/'
  void root.$router.push('/')
}

/** Takes people to the right page when a session begins or ends. */
export const loginLifecycleMixin = rootMixin<object, MainRoot>()({
  created() {
    // Earlier versions kept the address of whoever signed in last.
    localStorage.removeItem('_lastEmailLogin')
    this.when(this, 'login-success', () => handleLoginSuccess(this).then(() => drawPage(this)))
    this.when(this, 'no-credentials', () => handleNoCredentials(this).then(() => drawPage(this)))
    this.when(this, 'login-failure', (reply) => handleLoginFailure(this, reply as SignInReply))
    this.when(this, 'logout-intent', () => handleLogoutIntent(this))
    this.when(this, 'logout-complete', () => handleLogoutComplete(this))
  },
})
