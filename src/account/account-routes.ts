import type { RouteRecordRaw } from 'vue-router'
import { besideList } from '@/lists/beside-list'
import { blankPage } from '@/lists/blank-view'

const besideContacts = besideList(() => import('./contacts/ContactList.vue'))

/** The account, contacts and search pages. */
export const accountRoutes: RouteRecordRaw[] = [
  besideContacts('/contacts', 'Contacts-Legacy', () => import('@/lists/BlankPage.vue')),
  // The router guards redirect these two to the right profile.
  blankPage('/contacts/:contact_uid'),
  blankPage('/profile'),
  besideContacts('/profile/:user_uid', 'Profile-View', () => import('./contacts/ProfileView.vue')),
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
  {
    path: '/account/profile',
    name: 'Account-Profile',
    component: () => import('./profile/ProfilePage.vue'),
    meta: { transition: 'up' },
  },
  {
    path: '/account/details',
    name: 'Account-Profile-Edit',
    component: () => import('./profile/ProfileEdit.vue'),
  },
  {
    path: '/account/avatar',
    name: 'Account-Profile-Avatar',
    component: () => import('./profile/ProfileImage.vue'),
  },
  {
    path: '/account/locations',
    name: 'Account-Locations',
    component: () => import('./profile/ProfileLocationsEdit.vue'),
  },
  {
    path: '/account/email',
    name: 'Account-Email',
    component: () => import('./profile/ProfileEmailEdit.vue'),
  },
  {
    path: '/account/password',
    name: 'Account-password',
    component: () => import('./profile/ProfilePasswordEdit.vue'),
  },
  {
    path: '/account/integrations',
    name: 'Account-Integrations',
    component: () => import('./integrations/ProfileIntegrations.vue'),
  },
]
