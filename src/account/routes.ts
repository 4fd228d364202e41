/*
 * Lists the routes that open without a session, with flags for each in `meta`. The flags come from
 * three shared sets, of which two extend `open`, so a flag added there reaches every route here.
 * Components are given as dynamic imports, so that a page's code can load apart from this list.
 */
import type { RouteMeta, RouteRecordRaw } from 'vue-router'
import { soon } from '@/core/lazy'

const open: RouteMeta = { noLoginRequired: true, disableGlobalSearch: true }
const neverKept: RouteMeta = { ...open, neverKeepAlive: true }
const openOnPhones: RouteMeta = { ...open, phoneWebAllowed: true }

/**
 * Three routes share this page, and `useRegister` tells them apart by route name. It compares with
 * `Register-Upgrade` and `Org-Registration` and reads the parameters `code` and `org_uid`, so a
 * name or parameter changed here has to change there too.
 */
const registerPage = () => import('./register/RegisterPage.vue')
/**
 * Serves both the first confirmation of an address and a change of address; both paths carry the
 * mailed code as `code`.
 */
const confirmEmail = () => import('./mail-links/ConfirmEmail.vue')

/** The pages that need no session. */
export const authRoutes: RouteRecordRaw[] = [
  { path: '/', name: 'Login', component: soon(() => import('./login/LoginPage.vue')), meta: neverKept },
  { path: '/app-store', name: 'App-Store', component: () => import('./AppStorePage.vue'), meta: neverKept },
  { path: '/logout', name: 'Logout', component: soon(() => import('./LogoutPage.vue')), meta: neverKept },
  { path: '/register', name: 'Register', component: registerPage, meta: neverKept },
  {
    path: '/register/:code',
    name: 'Register-Upgrade',
    component: registerPage,
    meta: { ...neverKept, phoneWebAllowed: true },
  },
  {
    path: '/orgs/:org_uid/register',
    name: 'Org-Registration',
    component: registerPage,
    meta: { ...neverKept, phoneWebAllowed: true },
  },
  {
    path: '/reset-password/:code',
    name: 'Reset-password',
    component: () => import('./mail-links/ResetPassword.vue'),
    meta: openOnPhones,
  },
  { path: '/confirm-email/:code', name: 'Confirm-Email', component: confirmEmail, meta: openOnPhones },
  {
    path: '/confirm-change-email/:code',
    name: 'Confirm-Change-Email',
    component: confirmEmail,
    meta: openOnPhones,
  },
  {
    path: '/external-login',
    name: 'External-Login',
    component: () => import('./external/ExternalLogin.vue'),
    meta: openOnPhones,
  },
  {
    path: '/wi/:integ',
    name: 'Web Integration',
    component: () => import('./external/WebInteg.vue'),
    meta: neverKept,
  },
]
