import { nextTick } from 'vue'
import { providerAnswer } from '@/account/login/provider-answer'
import { askToSignIn } from '@/app/guards'
import { once } from '@/app/once'
import { persist } from '@/core/persist'
import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import { refusedAtStart } from '@/core/store/connection'
import type { SignInReply } from '@/core/store/sign-in'
import { givingWay } from '@/core/store/sign-in'
import { interrupted, isLeaving, isUsed } from '@/shared/frame/fresh-page'
import { landingPath } from './landing'

/** The feature that marks a new user for the set-up. It is removed on the next sign-in. */
const newcomer = 'new-rego-flow'

function markNewcomer(root: MainRoot) {
  if (globalThis.newRegistration) void root.userAttrAdd('feature', newcomer)
  else if (root.userAttr.features.includes(newcomer)) void root.userAttrRemove('feature', newcomer)
}

/** Opens the path even if it is already shown, so that the guards check it for the signed-in user. */
async function land({ $router }: MainRoot, target: string) {
  const { path, query, hash } = $router.resolve(target)
  // Replaces the entry, so that going back does not repeat the sign-in or the provider's answer.
  await $router.replace({ path, query, hash, force: true })
}

async function handleLoginSuccess(root: MainRoot) {
  // The user returns from a single sign-on to a stored session, and first decides which of the two to use.
  if (!root.isInitialized && providerAnswer(root.$route.query)) return
  // Shown together with the page, because later it would move what the user is about to press.
  root.askNotificationPermission()
  // Until this event the features are those of the last visit, and writing them back would undo newer ones.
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

/** Whether the user has opened this page by going back or forward. It may be a page of the previous user. */
function isBack() {
  const [visit] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  return visit?.type === 'back_forward'
}

async function handleNoCredentials(root: MainRoot) {
  if (root.$route.meta.noLoginRequired) return
  askToSignIn(root)
  await root.$router.replace('/')
}

/** Renders the page once the start has chosen it, because earlier it could show a page that is being left. */
function drawPage(root: MainRoot) {
  // In a frame the page is rendered later, once it is known whether this is Microsoft Teams.
  if (window.self !== window.top) return
  // Renders in a later task, so that the connection and the first requests are sent before.
  setTimeout(() => setTimeout(() => (root.ready = true)))
}

/** Explains why a sign-in was refused. Also called for wrong passwords and for codes still to be entered. */
async function handleLoginFailure(root: MainRoot, { data }: SignInReply) {
  // Navigates before it asks, because leaving the page dismisses the prompt. The image viewer's link stays
  // open: it has its own sign-in, and names the patient.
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
      .no(() => (root._keepLastLoginFail = null))
  }
}

function handleLogoutIntent(root: MainRoot) {
  root.setMetaFavicon()
  root.setMetaTitle()
  document.title = document.title.replace(/\(\d+\)/g, '').trim()
  root.trigger('moreMenu', 'close')
}

/** Pages that stay open after a sign-out, because users sign out in order to continue there. */
const keptAfterLogout = [
  'Register-Upgrade',
  'Org-Registration',
  'Reset-password',
  'Confirm-Email',
  'Confirm-Change-Email',
]

/** The reasons given when the session has ended in another tab or on another device. Any may come first. */
const endedElsewhere = ['session expired', 'signed out in another tab', 'LOGOUT', '!!WS deny auth']

function handleLogoutComplete(root: MainRoot, reason: string) {
  if (root.isMicrosoftTeams) return window.location.assign('/ms-teams')
  // Keeps `initPath`, which is opened after the next sign-in.
  if (reason === refusedAtStart) return handleNoCredentials(root)
  if (keptAfterLogout.includes(String(root.$route.name))) return
  root.initPath = '/'
  // Another user is signing in, and is led to their own page.
  if (reason === givingWay) return
  // Shows the toast in the next tick, because other handlers of this event clear the toasts.
  if (endedElsewhere.includes(reason)) {
    persist.setItem(interrupted, true, { sessionStorage })
    void nextTick(() => askToSignIn(root))
  }
  isLeaving.value = isUsed(root) && !root.$route.meta.noLoginRequired
  void root.$router.replace('/')
}

/** Opens the right page when a session begins or ends. */
export const loginLifecycleMixin = rootMixin<object, MainRoot>()({
  created() {
    // Earlier versions stored the e-mail address of the last user.
    localStorage.removeItem('_lastEmailLogin')
    this.when(this, 'login-success', () => handleLoginSuccess(this).then(() => drawPage(this)))
    this.when(this, 'no-credentials', () => {
      if (isBack()) this.initPath = '/'
      return handleNoCredentials(this).then(() => drawPage(this))
    })
    this.when(this, 'login-failure', (reply) => handleLoginFailure(this, reply as SignInReply))
    this.when(this, 'logout-intent', () => handleLogoutIntent(this))
    this.when(this, 'logout-complete', (reason) => handleLogoutComplete(this, reason))
  },
})
