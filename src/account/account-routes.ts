import type { RouteRecordRaw } from 'vue-router'
import { blankPage } from '@/lists/blank-view'

/** The account, contacts and search pages. */
export const accountRoutes: RouteRecordRaw[] = [
  blankPage('/contacts', 'Contacts-Legacy'),
  // The guards lead from these two to the profile that is meant.
  blankPage('/contacts/:contact_uid'),
  blankPage('/profile'),
  blankPage('/profile/:user_uid', 'Profile-View'),
  {
    path: '/search',
    name: 'Search-View',
    component: () => import('@/search/SearchView.vue'),
    meta: { neverKeepAlive: true },
  },
  { path: '/account', redirect: '/account/profile' },
  {
    path: '/account/settings',
    name: 'Account-Settings',
    component: () => import('./settings/UserSettings.vue'),
    meta: { transition: 'up' },
  },
  { ...blankPage('/account/profile', 'Account-Profile'), meta: { transition: 'up' } },
  blankPage('/account/details', 'Account-Profile-Edit'),
  blankPage('/account/avatar', 'Account-Profile-Avatar'),
  blankPage('/account/locations', 'Account-Locations'),
  blankPage('/account/email', 'Account-Email'),
  blankPage('/account/password', 'Account-password'),
  blankPage('/account/integrations', 'Account-Integrations'),
]
