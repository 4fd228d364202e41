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

/** New people are led through the set-up; the mark goes with their next sign-in. */
const newcomer = 'new-rego-flow'

function markNewcomer(root: MainRoot) {
  if (globalThis.newRegistration) void root.userAttrAdd('feature', newcomer)
  else if (root.userAttr.features.includes(newcomer)) void root.userAttrRemove('feature', newcomer)
}

/** The guards judge the page anew, also when it is shown already: now they know who asks. */
async function land({ $router }: MainRoot, target: string) {
  const { path, query, hash } = $router.resolve(target)
  // Going back leads to no page of the way in, nor sends an answer of the provider again.
  await $router.replace({ path, query, hash, force: true })
}

async function handleLoginSuccess(root: MainRoot) {
  // Somebody comes back from a provider of single sign-on, to a stored session: they decide first whose page it is.
  if (!root.isInitialized && providerAnswer(root.$route.query)) return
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

/** Whoever goes back after a sign-out finds no page of the last user, nor does the next one. */
function isBack() {
  const [visit] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  return visit?.type === 'back_forward'
}

async function handleNoCredentials(root: MainRoot) {
  if (root.$route.meta.noLoginRequired) return
  askToSignIn(root)
  await root.$router.replace('/')
}

/** Draws the page where the start has led to; earlier it would show what is about to be left. */
function drawPage(root: MainRoot) {
  // The frame inside Microsoft Teams is another one, which takes a moment to find out.
  if (window.self !== window.top) return
  // Drawing takes a while: first the connection leaves, or what the page asks for where it is open already.
  setTimeout(() => setTimeout(() => (root.ready = true)))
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
      .no(() => (root._keepLastLoginFail = null))
  }
}

function handleLogoutIntent(root: MainRoot) {
  root.setMetaFavicon()
  root.setMetaTitle()
  document.title = document.title.replace(/\(\d+\)/g, '').trim()
  root.trigger('moreMenu', 'close')
}

/** Pages whose visitors sign out only to go on there. */
const keptAfterLogout = [
  'Register-Upgrade',
  'Org-Registration',
  'Reset-password',
  'Confirm-Email',
  'Confirm-Change-Email',
]

/** The session has ended in another tab or on another device. Which news of it comes first is chance. */
const endedElsewhere = ['session expired', 'signed out in another tab', 'LOGOUT', '!!WS deny auth']

function handleLogoutComplete(root: MainRoot, reason: string) {
  if (root.isMicrosoftTeams) return window.location.assign('/ms-teams')
  // The address waits for whoever signs in.
  if (reason === refusedAtStart) return handleNoCredentials(root)
  if (keptAfterLogout.includes(String(root.$route.name))) return
  root.initPath = '/'
  // Whoever goes on here has a page of their own to go to.
  if (reason === givingWay) return
  // Whoever else hears of the end clears the toasts.
  if (endedElsewhere.includes(reason)) {
    persist.setItem(interrupted, true, { sessionStorage })
    void nextTick(() => askToSignIn(root))
  }
  isLeaving.value = isUsed(root) && !root.$route.meta.noLoginRequired
  void root.$router.replace('/')
}

/** Takes people to the right page when a session begins or ends. */
export const loginLifecycleMixin = rootMixin<object, MainRoot>()({
  created() {
    // Earlier versions kept the address of whoever signed in last.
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
