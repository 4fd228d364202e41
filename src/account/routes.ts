import type { RouteMeta, RouteRecordRaw } from 'vue-router'
import { blankPage } from '@/lists/blank-view'

const open: RouteMeta = { noLoginRequired: true, disableGlobalSearch: true }
const neverKept: RouteMeta = { ...open, neverKeepAlive: true }
const openOnPhones: RouteMeta = { ...open, phoneWebAllowed: true }

/** The pages that need no session. */
export const authRoutes: RouteRecordRaw[] = [
  { path: '/', name: 'Login', component: () => import('./login/LoginPage.vue'), meta: neverKept },
  { path: '/app-store', name: 'App-Store', component: () => import('./AppStorePage.vue'), meta: neverKept },
  { path: '/logout', name: 'Logout', component: () => import('./LogoutPage.vue'), meta: neverKept },
  { ...blankPage('/register', 'Register'), meta: neverKept },
  { ...blankPage('/register/:code', 'Register-Upgrade'), meta: { ...neverKept, phoneWebAllowed: true } },
  { ...blankPage('/reset-password/:code', 'Reset-password'), meta: openOnPhones },
  { ...blankPage('/confirm-email/:code', 'Confirm-Email'), meta: openOnPhones },
  { ...blankPage('/confirm-change-email/:code', 'Confirm-Change-Email'), meta: openOnPhones },
  { ...blankPage('/external-login', 'External-Login'), meta: openOnPhones },
  { ...blankPage('/wi/:integ', 'Web Integration'), meta: neverKept },
]
